/*
 * Implements `MapEngine` with the map service's script, which must be loaded before anything can
 * be created. The map itself holds the current view, so `view`, `region` and `move` read it afresh
 * on each call, and overlays are handed out as objects that can remove themselves.
 */
import type { MapEngine, MapOptions } from './mapEngine'
import type { Position } from '@/platform/position'
import { loadMapScript } from '@/features/map/mapScript'
import { MOVE_DURATION_MS, MOVE_TIMEOUT_MS } from './mapEngine'

/**
 * Longitude comes first here, whereas the tile map's function of the same name puts latitude
 * first.
 */
const pointOf = ({ longitude, latitude }: Position): [number, number] => [longitude, latitude]
const positionOf = ({ lng: longitude, lat: latitude }: AMap.LngLat): Position => ({ longitude, latitude })

/** Creates a map that is drawn by the map service's script. */
export async function createMapWithAMap({ box, initialView, zooms, onMoveStart, onMoveEnd }: MapOptions): Promise<MapEngine> {
  const mapApi = await loadMapScript()
  const map = new mapApi.Map(box, { center: pointOf(initialView), zoom: initialView.zoom, zooms, viewMode: '2D', rotateEnable: false })
  map.on('movestart', onMoveStart)
  map.on('zoomstart', onMoveStart)
  map.on('moveend', onMoveEnd)
  map.on('zoomend', onMoveEnd)
  const addOverlay = <T extends AMap.Marker | AMap.Polyline>(overlay: T) => {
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
      const { zoom, ...centre } = { ...positionOf(map.getCenter()), zoom: map.getZoom(), ...to }
      // Removes both listeners whichever event fires first, so that they don't pile up on the map
      // with each move.
      const arrived = () => {
        map.off('moveend', arrived)
        map.off('zoomend', arrived)
        resolve()
      }
      map.on('moveend', arrived)
      map.on('zoomend', arrived)
      setTimeout(arrived, MOVE_TIMEOUT_MS)
      // `false` asks for an animated change instead of an immediate one, and the duration is in
      // milliseconds.
      map.setZoomAndCenter(zoom, pointOf(centre), false, MOVE_DURATION_MS)
    }),
    // The element's top left corner lies at the position, so its content has to be offset from
    // there.
    addElement: (content, at) => addOverlay(new mapApi.Marker({ position: pointOf(at), content, anchor: 'top-left' })),
    addLine: ({ points, colour, width }) => addOverlay(new mapApi.Polyline({ path: points.map(pointOf), strokeColor: colour, strokeWeight: width, lineJoin: 'round', lineCap: 'round' })),
    destroy: () => map.destroy(),
  }
}
