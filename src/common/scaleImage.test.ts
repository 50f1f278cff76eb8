/*
 * Checks preview sizes around the 480 pixel limit; 333 by 1000 gives a width of 159.84, cut to
 * 159.
 */
import { expect, it } from 'vitest'
import { scaleImage } from './scaleImage'

it.each([
  [[479, 479], [479, 479]],
  [[480, 100], [480, 100]],
  [[1000, 500], [480, 240]],
  [[500, 1000], [240, 480]],
  [[333, 1000], [159, 480]],
  [[900, 900], [480, 480]],
])('calculates the preview size of %s %s', ([width, height], expected) => {
  expect(Object.values(scaleImage(width, height))).toEqual(expected)
})
