/*
 * Builds a fixed list of totems once and serves it by category page, by a batch of ids and one by
 * one through `get`, together with the drawings it refers to. Picture addresses contain the
 * server's origin, so the server must already be listening when the catalogue is constructed. The
 * totem objects are shared by the replies and by callers of `get`, so changing one would change it
 * everywhere.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { refuse } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import { FUNCTIONS_PREFIX } from '../functionsService'

const PATH = `${FUNCTIONS_PREFIX}/zuzo/_totems`
/**
 * Each `id` must equal the `type` of the totems in it, because the category route filters by that
 * field.
 */
const CATEGORIES = [
  { id: 'furniture', name: 'Furniture' },
  { id: 'wallpapers', name: 'Wallpapers' },
  { id: 'living', name: 'Plants and pets' },
]

/**
 * The open record lets totems carry further fields, such as `grow` and `photoTotem`, which readers
 * get as `unknown`.
 */
export interface CatalogueTotem extends Record<string, unknown> {
  id: string
  name: string
  /** Also its category. */
  type: string
  tokenCost: number
  /**
   * `images` is indexed by growth stage, from 0 up to `maxStage`, so it holds one picture more
   * than `maxStage`. `frames` has a list of pictures for each stage.
   */
  growth?: { maxStage: number; images: string[]; frames?: string[][] }
}

function drawnTotems(origin: string): CatalogueTotem[] {
  const picture = (name: string) => `${origin}/totems/${name}.svg`
  // Later spreads win: `fields` overrides `place` and `look`, which override the free price.
  // "Floor lamp" gets the id `floor-lamp`, and with it the picture `floor-lamp.svg`, unless
  // `fields` brings another image.
  const totem = (name: string, fields: object): CatalogueTotem => {
    const id = name.toLowerCase().replaceAll(' ', '-')
    const place = { height: 1, align: 'bottom', position: { x: 0, y: 0 } }
    const look = { kind: 'furniture', type: 'furniture', image: picture(id) }
    return { id, name, tokenCost: 0, ...look, ...place, ...fields }
  }
  const wallpaper = { kind: 'wallpaper', type: 'wallpapers', align: 'any' }
  const onTheWall = { align: 'any', position: { x: 0, y: -0.24 } }
  const sunflowers = [0, 1, 2].map((stage) => picture(`sunflower-${stage}`))
  // The outer index is the stage and the inner one the frame, so `fish[1][0]` is `goldfish-1-0`,
  // the first frame of the grown fish.
  const fish = [0, 1].map((stage) => [0, 1].map((frame) => picture(`goldfish-${stage}-${frame}`)))
  const aperture = { left: 0.14, top: 0.18, width: 0.72, height: 0.64 }
  return [
    totem('Armchair', { height: 0.6, flippable: true }),
    totem('Floor lamp', { height: 1.05 }),
    totem('Bookcase', { height: 1, flippable: true, tokenCost: 30 }),
    totem('Window', { ...onTheWall, height: 0.55 }),
    totem('Paper plane', { ...onTheWall, height: 0.16, rotatable: true, flippable: true }),
    totem('Picture frame', {
      ...onTheWall,
      height: 0.32,
      rotatable: true,
      photoTotem: { aspectRatio: 1.25, parallax: true, aperture },
    }),
    totem('Meadow wallpaper', { ...wallpaper, backgroundColor: '#dbe4c4' }),
    totem('Starry wallpaper', { ...wallpaper, backgroundColor: '#232a52', tokenCost: 500 }),
    totem('Light blue striped wallpaper', {
      ...wallpaper,
      image: '/companion/totems/empty-state/light-blue-striped-wallpaper.png',
      backgroundColor: '#add8e6',
    }),
    totem('Sunflower', {
      type: 'living',
      height: 0.65,
      image: sunflowers[2],
      grow: 'water',
      growth: { maxStage: 2, images: sunflowers },
    }),
    totem('Goldfish', {
      type: 'living',
      height: 0.6,
      image: fish[1]?.[0],
      grow: 'food',
      growth: { maxStage: 1, images: fish.map(([still]) => still), frames: fish },
      animatable: true,
      fps: 2,
      frames: fish[1],
    }),
  ]
}

/** The public catalogue of totems, with their pictures. */
export class TotemCatalogue {
  readonly totems: CatalogueTotem[]

  constructor(server: StandInServer) {
    this.totems = drawnTotems(server.origin)
    server.route('GET', PATH, () => ({
      stage: { sectionCount: 5, positionOrigin: 'stage-center', floor: 0.15 },
      categories: CATEGORIES,
      noWallpaper: { id: 'no-wallpaper', name: 'No wallpaper' },
    }))
    // The pattern has no underscore, so it cannot match `_batch`.
    server.route('GET', new RegExp(`^${PATH}/([a-z-]+)$`), ({ url }, [category]) => {
      const all = this.totems.filter(({ type }) => type === category)
      const start = Number(url.searchParams.get('offset'))
      const end = start + Number(url.searchParams.get('limit'))
      // `nextOffset` is null on the last page. For the six furniture totems and a limit of 4,
      // offset 0 gives four and a `nextOffset` of 4; offset 4 gives the other two and null. A
      // missing offset counts as 0.
      return { category, totems: all.slice(start, end), nextOffset: end < all.length ? end : null }
    })
    server.route('POST', `${PATH}/_batch`, (request) => {
      const { ids } = request.json<{ ids: string[] }>()
      // Unknown ids are left out without an error, and the order is the catalogue's, not that of
      // `ids`.
      return { totems: this.totems.filter(({ id }) => ids.includes(id)) }
    })
    // The pattern admits no slash, so `name` is a file directly in the `totems` folder beside this
    // module. If it does not exist, the read rejects and the server answers with 500.
    server.route('GET', /^\/totems\/([\w-]+\.svg)$/, async (_, [name = '']) => {
      const headers = { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'max-age=3600' }
      const drawing = await readFile(join(import.meta.dirname, 'totems', name), 'utf8')
      return new Response(drawing, { headers })
    })
  }

  get(totemId: string): CatalogueTotem {
    return this.totems.find(({ id }) => id === totemId) ?? refuse('totem_not_found', 404)
  }
}
