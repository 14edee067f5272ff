import { listOf } from '@window/services/remote/replySchemas'
import { fieldsOf, textOf, type Fields } from '../core/checks'
import { callerFor } from '../core/functionsClient'
import { createUnsentChanges } from '../core/unsentChanges'
import { instanceSchema, positionSchema, type Furnishing } from '../room/roomRecords'
import { readOfflineRoom } from './offlineRoom'
import { noteSent, noteTaken, undoneByLateUpdate, undoneGrowth } from './lateUpdates'
import { loadAnswer, saveAnswer } from './preferenceAnswers'
import { buildZuzoPreference, savedRoomOf, type SavedRoom } from './preferenceCodec'
import {
  applyChange,
  changeBetween,
  mergeChanges,
  roomChangeSchema,
  type RoomChange,
} from './roomChange'

export const PREFERENCES_PATH = '/user/preferences/zuzo'

/** Until the service has a room, the copy on this computer is the user's. */
export const savedRoomIn = (reply: Fields | undefined, uid: string): SavedRoom =>
  reply?.exists ? savedRoomOf(reply.preference) : readOfflineRoom(uid)

/** Also with totems that the catalogue does not know at present. */
function readableRoom({ instances, positions }: SavedRoom): Furnishing {
  const placed = listOf(instanceSchema).parse(instances)
  const readable = placed.flatMap(({ id }) => {
    const position = positionSchema.safeParse(positions[id]).data
    return position ? [[id, position] as const] : []
  })
  return { instances: placed, positions: Object.fromEntries(readable) }
}

const NO_CHANGE: RoomChange = { sectionCount: 0, placed: [], removed: [], positions: {}, order: [] }

function preferenceWith(change: RoomChange, reply: Fields, uid: string) {
  const room = applyChange(savedRoomIn(reply, uid), change)
  const mascotId = change.mascotId ?? textOf(fieldsOf(reply.preference).mascotId) ?? ''
  return buildZuzoPreference(mascotId, readableRoom(room), room.sectionCount)
}

/** What the service has yet to be told, with what an update that reached it late has undone. */
export function missingChange(uid: string, reply: Fields, unsent?: RoomChange) {
  const found = preferenceWith(NO_CHANGE, reply, uid)
  const grown = undoneGrowth(uid, found)
  const latest = undoneByLateUpdate(uid, found)
  if (!latest && !unsent && grown.length === 0) return undefined
  if (!latest) return { ...(unsent ?? NO_CHANGE), grown }
  const { stageSectionCount, instances, instancePositions } = latest.totems
  const ids = found.totems.instances.map(({ id }) => id)
  const known = { ids, positions: found.totems.instancePositions }
  const undone = {
    ...changeBetween(known, { instances, positions: instancePositions }),
    mascotId: latest.mascotId,
    sectionCount: stageSectionCount,
  }
  return { ...(unsent ? mergeChanges(undone, unsent) : undone), grown }
}

export const unsentRooms = createUnsentChanges({
  key: 'room',
  schema: roomChangeSchema,
  merge: mergeChanges,
  async send(uid, change) {
    const call = await callerFor(uid)
    const read = () => call(`${PREFERENCES_PATH}/get`, loadAnswer, {})
    const wantedIn = (found: Fields) =>
      preferenceWith(missingChange(uid, found, change) ?? change, found, uid)
    const update = async (found: Fields) => {
      const preference = wantedIn(found)
      noteSent(uid, preference)
      const reply = await call(`${PREFERENCES_PATH}/update`, saveAnswer, { preference })
      noteTaken(uid, preference, preferenceWith(NO_CHANGE, found, uid))
      return reply
    }
    const reply = await update(await read())
    // Another device may have read the room before this update, and sent it after. More than one
    // repair would have two devices undo each other's changes forever.
    const found = await read().catch(() => undefined)
    if (!found) return reply
    const isHeld =
      JSON.stringify(wantedIn(found)) === JSON.stringify(preferenceWith(NO_CHANGE, found, uid))
    return isHeld ? reply : update(found)
  },
})
