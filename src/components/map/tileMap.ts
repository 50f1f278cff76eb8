import type { MapBeginning, MapEngine } from './engine'
import type { Position } from '@/platform/position'
import leaflet from 'leaflet'
import { MAP_TILES } from '@/api/map'
import { LONGEST_MOVE_MS, MOVE_MS } from './engine'
import 'leaflet/dist/leaflet.css'

/** The deepest drawing that the server makes; beyond it the last one is enlarged. */
const DRAWN_ZOOM = 18

/** So long the drawing takes for a zoom, and a little more */
const ZOOM_MS = 400

const pointOf = ({ latitude, longitude }: Position): [number, number] => [latitude, longitude]
const positionOf = ({ lat: latitude, lng: longitude }: leaflet.LatLng): Position => ({ latitude, longitude })

/** Draws the map from pictures of the main server. */
export async function openTileMap({ box, sight, zooms: [minZoom, maxZoom], moves, rests }: MapBeginning): Promise<MapEngine> {
  const map = leaflet.map(box, { center: pointOf(sight), zoom: sight.zoom, minZoom, maxZoom, zoomControl: false, attributionControl: false, trackResize: false })
  leaflet.tileLayer(MAP_TILES, { maxZoom, maxNativeZoom: DRAWN_ZOOM, keepBuffer: 3 }).addTo(map)
  map.on('movestart', moves)
  map.on('moveend', rests)
  const size = new ResizeObserver(() => map.invalidateSize({ animate: false }))
  size.observe(box)

  return {
    view: () => ({ ...positionOf(map.getCenter()), zoom: map.getZoom() }),
    region: () => ({ southwest: positionOf(map.getBounds().getSouthWest()), northeast: positionOf(map.getBounds().getNorthEast()) }),
    move: to => new Promise((resolve) => {
      const { zoom, ...centre } = { ...positionOf(map.getCenter()), zoom: map.getZoom(), ...to }
      map.stop().once('moveend', () => resolve())
      setTimeout(resolve, LONGEST_MOVE_MS)
      map.setView(pointOf(centre), zoom, { animate: true, duration: MOVE_MS / 1000 })
    }),
    pin: (element, at) => leaflet.marker(pointOf(at), { icon: leaflet.divIcon({ html: element, iconSize: [0, 0], className: '' }), keyboard: false, interactive: false }).addTo(map),
    line: ({ points, colour: color, width: weight }) => leaflet.polyline(points.map(pointOf), { color, weight, interactive: false }).addTo(map),
    end() {
      size.disconnect()
      map.off('movestart', moves).off('moveend', rests)
      // A zoom that is under way ends by a timer of its own, which still wants the map.
      setTimeout(() => map.remove(), ZOOM_MS)
    },
  }
}
