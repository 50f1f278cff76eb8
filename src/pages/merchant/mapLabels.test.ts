import { expect, it } from 'vitest'
import { hideOverlappingLabels } from './mapLabels'

it('hides names that would cover pins or other names; fewer fit with a large font', () => {
  // Merchants are 60 px apart; the user is 40 px below the first one.
  const degree = 360 / (256 * 2 ** 13)
  const shop = { iconPath: '', width: 23, height: 26, latitude: 0 }
  const pins = [
    { ...shop, id: 0, latitude: -40 * degree, longitude: 0, width: 24, height: 24, centred: true },
    { ...shop, id: 1, longitude: 0, label: '云上书店' },
    { ...shop, id: 2, longitude: 60 * degree, label: '小满咖啡' },
    { ...shop, id: 3, longitude: 120 * degree, label: '四季小馆' },
  ]
  const named = (letter: number) => hideOverlappingLabels(pins, 13, { unit: 1, letter }).flatMap(({ id, label }) => label ? id : [])
  expect(named(12)).toEqual([1, 2, 3])
  // In the large font, the first name would cover the user's position, and the third one the second name.
  expect(named(20)).toEqual([2])
})
