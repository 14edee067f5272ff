/*
 * Checks the validators with pairs of an accepted and a refused record, then the limits of a list
 * and the demands on the catalogue's head.
 */
import { expect, test } from 'vitest'
import { sampleTotem } from './testing/sampleTotem'
import { DEFAULT_STAGE, validateCatalogHead, validateTotem, validateTotemList } from './totem'

const wallpaper = { kind: 'wallpaper', backgroundColor: '#aabbcc' }
const two = ['/a.png', '/b.png']
const animated = { animatable: true, fps: 2, frames: two }
/**
 * Stages count from 0, so a `maxStage` of 1 fits two images and a `maxStage` of 2 does not.
 */
const growing = (growth: object) => ({
  grow: 'water',
  growth: { maxStage: 1, images: two, ...growth },
})
/**
 * The aperture starts at 0.5, so a width of 0.51 just reaches the limit of 1.01 and 0.52 exceeds
 * it.
 */
const framing = (width: number) => ({
  photoTotem: { aspectRatio: 1, aperture: { left: 0.5, top: 0, width, height: 1 } },
})

// The records are checked against 5 sections, which is why x may be 2.5 but not 2.6.
test.each([
  [wallpaper, { ...wallpaper, rotatable: false }],
  [{}, { backgroundColor: '#aabbcc' }],
  [{ image: 'https://example.com/a.png' }, { image: 'javascript:alert(1)' }],
  [{ height: '0.5', position: { x: '1', y: '0' } }, { height: 'tall' }],
  [{ align: 'bottom left' }, { align: 'left bottom' }],
  [{ position: { x: 2.5, y: 0 } }, { position: { x: 2.6, y: 0 } }],
  [animated, { ...animated, animatable: false }],
  [growing({}), growing({ maxStage: 2 })],
  [{ ...animated, ...growing({ frames: [two, two] }) }, growing({ frames: [two, two] })],
  [framing(0.51), framing(0.52)],
])('takes %j and drops %j', (sound, broken) => {
  expect(validateTotem(sampleTotem(sound), 5)).toBeDefined()
  expect(validateTotem(sampleTotem(broken), 5)).toBeUndefined()
})

test('a list keeps the first of an id, and 500 of a type', () => {
  // The blank name makes each seat fall back to its id, so the names below show which seats were
  // kept.
  const many = Array.from({ length: 501 }, (_, index) =>
    sampleTotem({ id: `seat${index}`, name: ' ' }),
  )
  const lamp = (name: string) => sampleTotem({ type: 'lamps', name })
  // The null is skipped, seat500 is one too many of its type, and the lamps have a count of their
  // own. Both lamps share the id 'chair', so only the first stays.
  const totems = validateTotemList([null, ...many, lamp('First'), lamp('Second')], 5)
  expect(totems.slice(499).map(({ name }) => name)).toEqual(['seat499', 'First'])
  expect(() => validateTotemList(undefined, 5)).toThrow()
})

test('the head needs a sound stage and a category', () => {
  const head = {
    stage: DEFAULT_STAGE,
    categories: [
      { id: 'Bad id', name: 'x' },
      { id: 'seats', name: ' Seats ' },
    ],
    noWallpaper: { id: 'no-wallpaper', name: 'None' },
  }
  // 'Bad id' has a capital and a space, which the pattern for ids refuses; the other name loses
  // its outer spaces.
  expect([...validateCatalogHead(head).categoryNames]).toEqual([['seats', 'Seats']])
  expect(() => validateCatalogHead({ ...head, categories: [] })).toThrow()
  // A stage needs at least 2 sections.
  expect(() =>
    validateCatalogHead({ ...head, stage: { ...DEFAULT_STAGE, sectionCount: 1 } }),
  ).toThrow()
})
