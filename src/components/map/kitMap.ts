/*
 * Loads the map script, creates a map in the given box and wraps it as a `MapEngine`. Positions
 * are converted on the way in and out, and the map's start and end events go to the caller's
 * callbacks.
 */
import type { MapBeginning, MapEngine } from './engine'
import type { Position } from '@/platform/position'
import { loadKit } from '@/features/map/kit'
import { LONGEST_MOVE_MS, MOVE_MS } from './engine'

const pointOf = ({ longitude, latitude }: Position): [number, number] => [longitude, latitude]
const positionOf = ({ lng: longitude, lat: latitude }: AMap.LngLat): Position => ({ longitude, latitude })

/** The map service's own map */
export async function openKitMap({ box, sight, zooms, moves, rests }: MapBeginning): Promise<MapEngine> {
  const kit = await loadKit()
  const map = new kit.Map(box, { center: pointOf(sight), zoom: sight.zoom, zooms, viewMode: '2D', rotateEnable: false })
  // Panning and zooming report separately, so one movement that does both can call `moves` and
  // `rests` more than once.
  map.on('movestart', moves)
  map.on('zoomstart', moves)
  map.on('moveend', rests)
  map.on('zoomend', rests)
  const hold = <T extends AMap.Marker | AMap.Polyline>(overlay: T) => {
    map.add(overlay)
    return { remove: () => map.remove(overlay) }
  }

  return {
    view: () => ({ ...positionOf(map.getCenter()), zoom: map.getZoom() }),
    region() {
      const bounds = map.getBounds() as AMap.Bounds
      return { southwest: positionOf(bounds.getSouthWest()), northeast: positionOf(bounds.getNorthEast()) }
    },
    move: to => new Promise((resolve) => {
      // Fields missing in `to` keep their current values: `{ zoom: 15 }` zooms without changing
      // the centre.
      const { zoom, ...centre } = { ...positionOf(map.getCenter()), zoom: map.getZoom(), ...to }
      // Runs on the first end event or on the timer. A later run changes nothing, as the listeners
      // are gone and the promise is settled.
      const arrived = () => {
        map.off('moveend', arrived)
        map.off('zoomend', arrived)
        resolve()
      }
      map.on('moveend', arrived)
      map.on('zoomend', arrived)
      setTimeout(arrived, LONGEST_MOVE_MS)
      map.setZoomAndCenter(zoom, pointOf(centre), false, MOVE_MS)
    }),
    pin: (content, at) => hold(new kit.Marker({ position: pointOf(at), content, anchor: 'top-left' })),
    line: ({ points, colour, width }) => hold(new kit.Polyline({ path: points.map(pointOf), strokeColor: colour, strokeWeight: width, lineJoin: 'round', lineCap: 'round' })),
    end: () => map.destroy(),
  }
}
