import type { MapEngine, MapOptions } from './mapEngine'
import type { Position } from '@/platform/position'
import leaflet from 'leaflet'
import { MAP_TILES } from '@/api/map'
import { MOVE_DURATION_MS, MOVE_TIMEOUT_MS } from './mapEngine'
import 'leaflet/dist/leaflet.css'

/** The highest zoom level for which the server has tiles; beyond it they are enlarged. */
const MAX_TILE_ZOOM = 18

/** A closed map is removed only after this time, because a running zoom animation still needs it. */
const ZOOM_DURATION_MS = 400

const pointOf = ({ latitude, longitude }: Position): [number, number] => [latitude, longitude]
const positionOf = ({ lat: latitude, lng: longitude }: leaflet.LatLng): Position => ({ latitude, longitude })

/** Creates a map from the picture tiles of the main server. */
export async function createMapFromTiles({ box, initialView, zooms: [minZoom, maxZoom], onMoveStart, onMoveEnd }: MapOptions): Promise<MapEngine> {
  const map = leaflet.map(box, { center: pointOf(initialView), zoom: initialView.zoom, minZoom, maxZoom, zoomControl: false, attributionControl: false, trackResize: false })
  leaflet.tileLayer(MAP_TILES, { maxZoom, maxNativeZoom: MAX_TILE_ZOOM, keepBuffer: 3 }).addTo(map)
  map.on('movestart', onMoveStart)
  map.on('moveend', onMoveEnd)
  const resizeObserver = new ResizeObserver(() => map.invalidateSize({ animate: false }))
  resizeObserver.observe(box)

  return {
    view: () => ({ ...positionOf(map.getCenter()), zoom: map.getZoom() }),
    region: () => ({ southwest: positionOf(map.getBounds().getSouthWest()), northeast: positionOf(map.getBounds().getNorthEast()) }),
    move: to => new Promise((resolve) => {
      const { zoom, ...centre } = { ...positionOf(map.getCenter()), zoom: map.getZoom(), ...to }
      map.stop().once('moveend', () => resolve())
      setTimeout(resolve, MOVE_TIMEOUT_MS)
      map.setView(pointOf(centre), zoom, { animate: true, duration: MOVE_DURATION_MS / 1000 })
    }),
    addElement: (element, at) => leaflet.marker(pointOf(at), { icon: leaflet.divIcon({ html: element, iconSize: [0, 0], className: '' }), keyboard: false, interactive: false }).addTo(map),
    addLine: ({ points, colour: color, width: weight }) => leaflet.polyline(points.map(pointOf), { color, weight, interactive: false }).addTo(map),
    destroy() {
      resizeObserver.disconnect()
      map.off('movestart', onMoveStart).off('moveend', onMoveEnd)
      // Removes the map later, because a running zoom animation still needs it.
      setTimeout(() => map.remove(), ZOOM_DURATION_MS)
    },
  }
}
