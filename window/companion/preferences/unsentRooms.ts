import { listOf } from '@window/services/remote/replySchemas'
import { fieldsOf, textOf, type Fields } from '../core/checks'
import { callerFor } from '../core/functionsClient'
import { createUnsentChanges } from '../core/unsentChanges'
import { instanceSchema, positionSchema, type Furnishing } from '../room/roomRecords'
import { readOfflineRoom } from './offlineRoom'
import { loadAnswer, saveAnswer } from './preferenceAnswers'
import { buildZuzoPreference, savedRoomOf, type SavedRoom } from './preferenceCodec'
import { applyChange, mergeChanges, roomChangeSchema, type RoomChange } from './roomChange'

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

function holds(reply: Fields, change: RoomChange, uid: string): boolean {
  const [present, wanted] = [NO_CHANGE, change].map((of) => preferenceWith(of, reply, uid))
  return JSON.stringify(present) === JSON.stringify(wanted)
}

export const unsentRooms = createUnsentChanges({
  key: 'room',
  schema: roomChangeSchema,
  merge: mergeChanges,
  async send(uid, change) {
    const call = await callerFor(uid)
    const read = () => call(`${PREFERENCES_PATH}/get`, loadAnswer, {})
    const update = (found: Fields) => {
      const preference = preferenceWith(change, found, uid)
      return call(`${PREFERENCES_PATH}/update`, saveAnswer, { preference })
    }
    const reply = await update(await read())
    // Another device may have read the room before this update, and sent it after. More than one
    // repair would have two devices undo each other's changes forever.
    const found = await read().catch(() => undefined)
    return !found || holds(found, change, uid) ? reply : update(found)
  },
})
