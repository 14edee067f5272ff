import type { MediaFile } from '@window/journal/tiles/mediaSources'
import { useMainStore } from '@window/services/mainStore'
import type { FeatureCollection, Point } from 'geojson'
import { LngLatBounds, Map as MapLibre, setWorkerUrl } from 'maplibre-gl'
import type { GeoJSONSource, GeoJSONSourceSpecification, LngLatLike } from 'maplibre-gl'
import workerAddress from 'maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url'
import 'maplibre-gl/dist/maplibre-gl.css'
import { onBeforeUnmount, onMounted, ref, shallowRef, watch, type Ref } from 'vue'
import { useTheme } from 'vuetify'
import type { Area } from '@window/journal/queries'
import { areaKey } from './areas'
import { loadMapStyle } from './mapStyle'

export interface Place {
  lat: number
  lng: number
  cover?: MediaFile
}

/** One entry or a cluster of them, at its position on the screen. */
export interface Pin {
  area: Area
  count: number
  cover?: MediaFile
  x: number
  y: number
}

/** `cover` is the index of a place that has one, or -1. */
type PinProperties = Area & { cover: number; point_count?: number }

const SOURCE = 'entries'
const MAX_ZOOM = 17

/** So that going back from an area finds the map as it was left. */
const cameras = new Map<string, { center: LngLatLike; zoom: number }>()

setWorkerUrl(workerAddress)

function toFeatures(places: Place[]): FeatureCollection<Point, PinProperties> {
  return {
    type: 'FeatureCollection',
    features: places.map(({ lat, lng, cover }, index) => ({
      type: 'Feature',
      geometry: { type: 'Point', coordinates: [lng, lat] },
      properties: { south: lat, north: lat, west: lng, east: lng, cover: cover ? index : -1 },
    })),
  }
}

function clusteredSource(): GeoJSONSourceSpecification {
  const least = (name: string) => ['min', ['get', name]]
  const most = (name: string) => ['max', ['get', name]]
  return {
    type: 'geojson',
    data: toFeatures([]),
    cluster: true,
    clusterRadius: 60,
    clusterMaxZoom: MAX_ZOOM,
    clusterProperties: {
      south: least('south'),
      west: least('west'),
      north: most('north'),
      east: most('east'),
      cover: most('cover'),
    },
  }
}

/** The map clusters the places; the page draws the pins, so that they are ordinary links. */
export function useAtlasMap(
  container: Readonly<Ref<HTMLElement | null>>,
  places: Readonly<Ref<Place[] | undefined>>,
) {
  const store = useMainStore()
  const theme = useTheme()
  const map = shallowRef<MapLibre>()
  const pins = shallowRef<Pin[]>([])
  const failed = ref(false)
  let framedJournal: string | undefined

  function placePins(shown: MapLibre): void {
    if (!shown.getLayer(SOURCE)) return
    // Neighbouring tiles both hold a pin near their edge.
    const byArea = new Map<string, Pin>()
    for (const { geometry, properties } of shown.queryRenderedFeatures({ layers: [SOURCE] })) {
      const { cover, point_count: count = 1, ...area } = properties as PinProperties
      const { x, y } = shown.project((geometry as Point).coordinates as [number, number])
      byArea.set(areaKey(area), { area, count, x, y, cover: places.value?.[cover]?.cover })
    }
    pins.value = [...byArea.values()]
  }

  function frame(shown: MapLibre, all: Place[]): void {
    framedJournal = store.selectedLinkedAccountId
    const camera = cameras.get(framedJournal)
    if (camera) shown.jumpTo(camera)
    else if (all.length > 0) {
      const bounds = all.reduce((box, { lat, lng }) => box.extend([lng, lat]), new LngLatBounds())
      shown.fitBounds(bounds, { padding: 110, maxZoom: 5, animate: false })
    }
  }

  onMounted(() => {
    if (!container.value) return
    try {
      const created = new MapLibre({
        container: container.value,
        center: [10, 25],
        zoom: 1,
        maxZoom: MAX_ZOOM,
        renderWorldCopies: false,
        dragRotate: false,
        attributionControl: store.secretKeys.mapTiler ? { compact: true } : false,
      })
      created.on('render', () => placePins(created))
      map.value = created
    } catch (error) {
      console.error('Unable to start the map', error)
      failed.value = true
    }
  })

  watch([map, () => theme.current.value.dark], async ([shown, dark], _previous, onCleanup) => {
    let isCurrent = true
    onCleanup(() => (isCurrent = false))
    const style = await loadMapStyle(dark, store.secretKeys.mapTiler)
    if (!isCurrent) return
    style.sources[SOURCE] = clusteredSource()
    style.layers.push({
      id: SOURCE,
      source: SOURCE,
      type: 'circle',
      paint: { 'circle-opacity': 0 },
    })
    shown?.once('style.load', showPlaces)
    shown?.setStyle(style, { diff: false })
  })

  function showPlaces(): void {
    if (!map.value || !places.value) return
    void map.value.getSource<GeoJSONSource>(SOURCE)?.setData(toFeatures(places.value))
    if (framedJournal !== store.selectedLinkedAccountId) frame(map.value, places.value)
  }

  watch(places, showPlaces)

  onBeforeUnmount(() => {
    if (!map.value) return
    if (framedJournal !== undefined && places.value?.length) {
      cameras.set(framedJournal, { center: map.value.getCenter(), zoom: map.value.getZoom() })
    }
    map.value.remove()
  })

  return { map, pins, failed }
}
