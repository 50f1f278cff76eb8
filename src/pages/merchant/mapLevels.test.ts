import { expect, it } from 'vitest'
import { withNames } from './mapLevels'

it('shows as many names as have room beside pins and other names, fewer when letters are large', () => {
  // Shops stand 60 px apart, the user 40 px below the first of them.
  const degree = 360 / (256 * 2 ** 13)
  const shop = { iconPath: '', width: 23, height: 26, latitude: 0 }
  const pins = [
    { ...shop, id: 0, latitude: -40 * degree, longitude: 0, width: 24, height: 24, centred: true },
    { ...shop, id: 1, longitude: 0, label: '云上书店' },
    { ...shop, id: 2, longitude: 60 * degree, label: '小满咖啡' },
    { ...shop, id: 3, longitude: 120 * degree, label: '四季小馆' },
  ]
  const named = (letter: number) => withNames(pins, 13, { unit: 1, letter }).flatMap(({ id, label }) => label ? id : [])
  expect(named(12)).toEqual([1, 2, 3])
  // Over the user's own place, and over the neighbour
  expect(named(20)).toEqual([2])
})
