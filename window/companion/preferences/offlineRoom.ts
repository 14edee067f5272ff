/*
 * Keeps a copy of a user's room in localStorage under two keys per user, one for the instances and
 * one for the positions with their section count and origin. What is read back is as unchecked as
 * the service's room and still has to pass `checkRoom` or a schema. The origin mark written with
 * the positions decides on reading whether they can be used as they stand.
 */
import { fieldsOf, finiteNumber, isPlainObject, listOf, type Fields } from '../core/checks'
import type { Furnishing } from '../room/roomRecords'
import { DEFAULT_STAGE } from '../totems/totem'
import { instanceFields, POSITION_ORIGIN, sectionCountOf, type SavedRoom } from './preferenceCodec'

const instancesKey = (uid: string) => `rideva_zuzo_active_totems:${uid}`
const positionsKey = (uid: string) => `rideva_zuzo_totem_positions:${uid}`

const isDevelopmentHost = () => /(^|\.)localhost$|^127\.0\.0\.1$|^\[::1\]$/.test(location.hostname)

/**
 * A missing key gives null, while broken JSON or a storage that throws gives undefined.
 */
function readJson(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null')
  } catch {
    return undefined
  }
}

/** Development builds once measured from the world's top left corner, in shares of its size. */
function fromShares(positions: Fields, sectionCount: number): Fields {
  const converted = Object.entries(positions).map(([id, value]) => {
    const entry = fieldsOf(value)
    // With 8 sections a share of 0.75 across becomes (0.75 - 0.5) * 8 = 2. A share that is no
    // finite number becomes NaN.
    const centred = (share: unknown) => (finiteNumber(share) ?? Number.NaN) - 0.5
    return [id, { ...entry, x: centred(entry.x) * sectionCount, y: centred(entry.y) }]
  })
  return Object.fromEntries(converted)
}

export function readOfflineRoom(uid: string): SavedRoom {
  const instances = listOf(readJson(instancesKey(uid))).map(instanceFields)
  const copy = fieldsOf(readJson(positionsKey(uid)))
  const sectionCount = sectionCountOf(copy.stageSectionCount) ?? DEFAULT_STAGE.sectionCount
  // Without an inner `positions` object the stored value is itself the map of positions.
  const stored = isPlainObject(copy.positions) ? copy.positions : copy
  if (copy.positionOrigin === POSITION_ORIGIN) return { sectionCount, instances, positions: stored }
  const positions = isDevelopmentHost() ? fromShares(stored, sectionCount) : {}
  return { sectionCount, instances, positions }
}

export function writeOfflineRoom(uid: string, room: Furnishing, stageSectionCount: number): void {
  const copy = { stageSectionCount, positionOrigin: POSITION_ORIGIN, positions: room.positions }
  try {
    localStorage.setItem(instancesKey(uid), JSON.stringify(room.instances))
    localStorage.setItem(positionsKey(uid), JSON.stringify(copy))
  } catch {
    // A full storage loses only the copy: the service has the room.
  }
}
