/*
 * Runs saved preferences through `savedRoomOf` and `checkRoom` against a small catalogue and
 * compares what is left of them.
 */
import { expect, test } from 'vitest'
import { sampleTotem } from '../totems/testing/sampleTotem'
import { checkRoom, savedRoomOf } from './preferenceCodec'

const catalogue = [
  sampleTotem(),
  sampleTotem({ id: 'paper', kind: 'wallpaper' }),
  sampleTotem({ id: 'frame', rotatable: true, photoTotem: {} }),
  sampleTotem({ id: 'plant', growth: { maxStage: 2 } }),
]

/**
 * The room is 5 sections wide and of the current origin unless `totems` says otherwise, even with
 * an undefined value.
 */
function read(totems: object) {
  const preference = { totems: { stageSectionCount: 5, positionOrigin: 'stage-center', ...totems } }
  return checkRoom(savedRoomOf(preference), (id) => catalogue.find((totem) => totem.id === id))
}

test('reads the earlier form, but no room of another origin', () => {
  const earlier = { activeIds: ['chair', 'gone', 'chair'], positions: { chair: { x: 1, y: 0 } } }
  expect(read(earlier)).toEqual({
    instances: [{ id: 'chair', totemId: 'chair' }],
    positions: earlier.positions,
  })
  expect(read({ ...earlier, positionOrigin: undefined }).instances).toEqual([])
})

// The width falls back to the default where it cannot be read, and x = 1 still has to fit into it.
test.each(['5', 'wide', null])('reads a room of texts for numbers, %j sections wide', (count) => {
  const room = read({
    stageSectionCount: count,
    instances: [{ id: 'a', totemId: 'chair' }],
    instancePositions: { a: { x: '1', y: '-0.2' } },
  })
  expect(room.positions).toEqual({ a: { x: 1, y: -0.2 } })
})

test('drops what is unsound about an instance and keeps the rest', () => {
  const { instances } = read({
    instances: [
      { id: 'a', totemId: 'paper' },
      { id: 'b', totemId: 'paper' },
      { id: 'a', totemId: 'chair' },
      { id: 'no good', totemId: 'chair' },
      { id: 'c', totemId: 'frame', photoId: 'p' },
      { id: 'd', totemId: 'frame', photoId: 'p' },
      { id: 'e', totemId: 'plant', growthStage: 0, growthUpdatedAt: 7 },
      { id: 'f', totemId: 'plant', growthStage: 2, growthUpdatedAt: 7 },
      { id: 'g', totemId: 'plant', growthStage: 3 },
    ],
  })
  // The second wallpaper, the repeated id and the id with a space are gone. A photo stays with the
  // first frame that claims it. Stage 0 loses its time, and stage 3 is above the maximum of 2, so
  // that plant keeps no growth.
  expect(instances).toEqual([
    { id: 'a', totemId: 'paper' },
    { id: 'c', totemId: 'frame', photoId: 'p' },
    { id: 'd', totemId: 'frame' },
    { id: 'e', totemId: 'plant', growthStage: 0 },
    { id: 'f', totemId: 'plant', growthStage: 2, growthUpdatedAt: 7 },
    { id: 'g', totemId: 'plant' },
  ])
})

// A wrong angle costs only the rotation, but an x of 2.6 costs the whole position, since 5
// sections reach 2.5 to either side. The chair here neither turns nor flips, and wallpaper has no
// position. `toEqual` ignores fields that are undefined.
test.each([
  ['frame', { x: 1, y: 0, rotation: 345 }, { x: 1, y: 0, rotation: 345 }],
  ['frame', { x: 1, y: 0, rotation: 20 }, { x: 1, y: 0 }],
  ['chair', { x: 1, y: 0, rotation: 15, flipped: true }, { x: 1, y: 0 }],
  ['chair', { x: 2.6, y: 0 }, undefined],
  ['paper', { x: 1, y: 0 }, undefined],
])('the position of a %s: %j', (totemId, saved, kept) => {
  const room = read({ instances: [{ id: 'a', totemId }], instancePositions: { a: saved } })
  expect(room.positions.a).toEqual(kept)
})
