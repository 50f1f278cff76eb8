/*
 * Tests the invented map as a whole: projection, street grid, places, search and drawing have to
 * agree with each other. The drawings are checked by looking for text in the SVG, without
 * rendering it.
 */
import { expect, it } from 'vitest'
import { findNearestCity } from './cities'
import { drawSvgTile } from './draw'
import { BLOCK_ZOOM, mapPixelToPosition, mapPixelToStreetGrid, metresBetween, positionToMapPixel, streetGridToMapPixel, TILE_PX } from './grid'
import { placesNear, suggestMapPlaces } from './places'

const HANGZHOU = { latitude: 30.2766, longitude: 120.1506 }
const DUBLIN = { latitude: 53.3438, longitude: -6.2546 }

it.each([['hangzhou', HANGZHOU], ['dublin', DUBLIN]])('has streets and places everywhere, and displays them where the search finds them: %s', (_, here) => {
  const [x, y] = positionToMapPixel(here)
  // Going to the grid and back checks that the repeated approximation in `mapPixelToStreetGrid`
  // undoes the bend to within 0.01 px.
  const back = streetGridToMapPixel(...mapPixelToStreetGrid([x, y]) as [number, number])
  expect(Math.hypot(back[0] - x, back[1] - y)).toBeLessThan(0.01)

  const near = placesNear(here)
  const away = near.map(place => metresBetween(place, here))
  // Sorts a copy, because `sort` works in place and would otherwise compare the array with itself.
  expect(away).toEqual([...away].sort((one, other) => one - other))
  expect(new Set(near.map(({ latitude, longitude }) => `${latitude},${longitude}`)).size).toBe(near.length)
  expect(near.some(({ address }) => !address)).toBe(true)

  const [nearest] = near
  // A block is two tiles wide at zoom 18, hence the factor 2. That level is used because it labels
  // more than the first place of a block.
  const [column, row] = positionToMapPixel(nearest).map(value => Math.floor(value / TILE_PX * 2))
  expect(drawSvgTile(BLOCK_ZOOM + 1, column, row).includes(nearest.name)).toBe(true)
})

it('draws sea and land in the right places', () => {
  const hasSea = (latitude: number, longitude: number, zoom: number) => {
    const [column, row] = positionToMapPixel({ latitude, longitude }).map(value => Math.floor(value / TILE_PX / 2 ** (BLOCK_ZOOM - zoom)))
    // Only the sea is drawn with this fill rule, so its presence shows that the tile has some.
    return drawSvgTile(zoom, column, row).includes('fill-rule="evenodd"')
  }
  expect([hasSea(30, 125, 10), hasSea(24.48, 118.05, 11), hasSea(30.57, 104.06, 12), hasSea(30.57, 104.06, 17)]).toEqual([true, true, false, false])
})

it('finds landmarks first, and suggests search words without a position', () => {
  expect(suggestMapPlaces('西湖')[0]).toMatchObject({ name: '西湖', position: { latitude: 30.2422 } })
  expect(suggestMapPlaces('咖啡')[0]).toEqual({ name: '咖啡', address: '' })
  expect(suggestMapPlaces('')).toEqual([])
  expect([findNearestCity(HANGZHOU)?.name, findNearestCity(DUBLIN)]).toEqual(['杭州市', undefined])
  expect(mapPixelToPosition(positionToMapPixel(HANGZHOU)).latitude).toBeCloseTo(HANGZHOU.latitude, 6)
})
