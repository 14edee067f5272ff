import { z } from '@shared/zodWithoutEval'
import { config } from '@window/services/config'
import { callService, HttpClient } from '@window/services/remote/http'
import type { FeatureCollection, MultiPolygon, Polygon, Position } from 'geojson'
import type { StyleSpecification } from 'maplibre-gl'
import { feature } from 'topojson-client'
import outlineAddress from 'world-atlas/countries-50m.json?url'

type Countries = FeatureCollection<Polygon | MultiPolygon>
type Topology = Parameters<typeof feature>[0]

interface MapStyle {
  style: StyleSpecification
  maxZoom: number
}

const PROVIDER_TIMEOUT_MS = 5000
const PROVIDER_MAX_ZOOM = 17
/** Any closer, the outline shows nothing to go by. */
const OUTLINE_MAX_ZOOM = 6

const COLORS = {
  light: { water: '#c4e2ee', land: '#f7f4ea', border: '#c3c5bb' },
  dark: { water: '#101d27', land: '#2a3438', border: '#48555a' },
}

/** A ring that jumps across the antimeridian would be drawn as a band around the world. */
function unwrap(ring: Position[]): void {
  let previous = ring[0]?.[0] ?? 0
  for (const point of ring) {
    const [longitude = 0] = point
    previous = longitude + 360 * Math.round((previous - longitude) / 360)
    point[0] = previous
  }
}

async function loadCountries(): Promise<Countries> {
  const topology = (await (await fetch(outlineAddress)).json()) as Topology
  const countries = feature(topology, topology.objects.countries!) as Countries
  // The one outline that really goes round the world; in this projection it would fill the screen.
  countries.features = countries.features.filter((it) => it.properties?.name !== 'Antarctica')
  for (const { geometry } of countries.features) {
    const rings = geometry.type === 'Polygon' ? geometry.coordinates : geometry.coordinates.flat()
    rings.forEach(unwrap)
  }
  return countries
}

async function outlineStyle(dark: boolean): Promise<StyleSpecification> {
  const { water, land, border } = COLORS[dark ? 'dark' : 'light']
  const source = 'countries'
  return {
    version: 8,
    sources: { [source]: { type: 'geojson', data: await loadCountries() } },
    layers: [
      { id: 'water', type: 'background', paint: { 'background-color': water } },
      { id: 'land', type: 'fill', source, paint: { 'fill-color': land } },
      { id: 'borders', type: 'line', source, paint: { 'line-color': border, 'line-width': 0.7 } },
    ],
  }
}

const mapStyle = z.custom<StyleSpecification>(
  (style) =>
    z.object({ sources: z.object({}), layers: z.array(z.object({})) }).safeParse(style).success,
)

async function providerStyle(dark: boolean, key: string): Promise<StyleSpecification> {
  const name = dark ? 'streets-v2-dark' : 'streets-v2'
  return callService(`${config.mapTilesBaseUrl}/maps/${name}/style.json`, mapStyle, {
    client: new HttpClient(),
    method: 'GET',
    query: { key },
    timeout: PROVIDER_TIMEOUT_MS,
  })
}

/** The provider's map when there is a key and it answers, else the bundled outline of the world. */
export async function loadMapStyle(dark: boolean, key?: string): Promise<MapStyle> {
  const style = key && (await providerStyle(dark, key).catch(() => null))
  return style
    ? { style, maxZoom: PROVIDER_MAX_ZOOM }
    : { style: await outlineStyle(dark), maxZoom: OUTLINE_MAX_ZOOM }
}
