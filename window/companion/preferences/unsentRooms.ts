import { listOf } from '@window/services/remote/replySchemas'
import { fieldsOf, textOf, type Fields } from '../core/checks'
import { callerFor } from '../core/functionsClient'
import { createUnsentChanges } from '../core/unsentChanges'
import { instanceSchema, positionSchema, type Furnishing } from '../room/roomRecords'
import { readOfflineRoom } from './offlineRoom'
import { loadAnswer, saveAnswer } from './preferenceAnswers'
import { buildZuzoPreference, savedRoomOf, type SavedRoom } from './preferenceCodec'
import { applyChange, mergeChanges, roomChangeSchema } from './roomChange'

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

export const unsentRooms = createUnsentChanges({
  key: 'room',
  schema: roomChangeSchema,
  merge: mergeChanges,
  async send(uid, change) {
    const call = await callerFor(uid)
    const reply = await call(`${PREFERENCES_PATH}/get`, loadAnswer, {})
    const room = applyChange(savedRoomIn(reply, uid), change)
    const mascotId = change.mascotId ?? textOf(fieldsOf(reply.preference).mascotId) ?? ''
    const preference = buildZuzoPreference(mascotId, readableRoom(room), room.sectionCount)
    return call(`${PREFERENCES_PATH}/update`, saveAnswer, { preference })
  },
})
