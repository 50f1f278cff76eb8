import type { Point } from './grid'
import land from 'world-atlas/land-50m.json' with { type: 'json' }
import { positionToMapPixel } from './grid'

export type Rectangle = readonly [left: number, top: number, right: number, bottom: number]

interface Coastline { ring: Point[], frame: Rectangle }

const frameOf = (ring: readonly Point[]): Rectangle => ring.reduce<Rectangle>(
  ([left, top, right, bottom], [x, y]) => [Math.min(left, x), Math.min(top, y), Math.max(right, x), Math.max(bottom, y)],
  [Infinity, Infinity, -Infinity, -Infinity],
)

/**
 * Decodes the coastlines from a world atlas in the TopoJSON format: lines are stored as differences between points, and
 * rings as lists of line numbers. A negative number means the line backwards.
 */
function decodeCoastlines(): Coastline[] {
  const { scale, translate } = land.transform
  const lines = land.arcs.map((steps) => {
    let [east, north] = [0, 0]
    return steps.map(([right, up]): Point => {
      east += right
      north += up
      return positionToMapPixel({ longitude: east * scale[0] + translate[0], latitude: Math.max(-85, north * scale[1] + translate[1]) })
    })
  })
  return land.objects.land.geometries.flatMap(({ arcs }) => arcs.flat()).map((ring) => {
    const points = ring.flatMap(line => line < 0 ? lines[~line].toReversed() : lines[line])
    return { ring: points, frame: frameOf(points) }
  })
}

let coastlines: Coastline[] | undefined

/** Cuts off the part of a ring beyond one side of a rectangle. */
function clipRing(ring: readonly Point[], axis: 0 | 1, limit: number, sign: 1 | -1): Point[] {
  const inside = (point: Point) => (point[axis] - limit) * sign >= 0
  return ring.flatMap((point, at) => {
    const before = ring.at(at - 1)!
    if (inside(before) === inside(point))
      return inside(point) ? [point] : []
    const share = (limit - before[axis]) / (point[axis] - before[axis])
    const edge: Point = [before[0] + (point[0] - before[0]) * share, before[1] + (point[1] - before[1]) * share]
    return inside(point) ? [edge, point] : [edge]
  })
}

/** Returns the area that a ring encloses. It's positive, whatever the ring's direction. */
export const calculateRingArea = (ring: readonly Point[]): number =>
  Math.abs(ring.reduce((sum, [x, y], at) => sum + ring.at(at - 1)![0] * y - x * ring.at(at - 1)![1], 0)) / 2

/** Returns the outlines of the land within a rectangle. Leaves out details smaller than `minDetail`. */
export function landOutlinesWithin(frame: Rectangle, minDetail: number): Point[][] {
  coastlines ??= decodeCoastlines()
  const [left, top, right, bottom] = frame
  return coastlines
    .filter(({ frame: [l, t, r, b] }) => l < right && r > left && t < bottom && b > top && Math.max(r - l, b - t) > minDetail)
    .map(({ ring }) => clipRing(clipRing(clipRing(clipRing(ring, 0, left, 1), 0, right, -1), 1, top, 1), 1, bottom, -1))
    .map((ring) => {
      let lastPoint: Point = [Infinity, Infinity]
      return ring.filter((point) => {
        const isFarEnough = Math.hypot(point[0] - lastPoint[0], point[1] - lastPoint[1]) >= minDetail
        if (isFarEnough)
          lastPoint = point
        return isFarEnough
      })
    })
    .filter(ring => calculateRingArea(ring) > minDetail ** 2)
}
