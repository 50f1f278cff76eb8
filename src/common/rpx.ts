/** The smallest size that can be tapped reliably. On a very small phone, 88rpx are less. */
const MIN_TAP_SIZE = '44px'
/** Minimum size that is readable on small phones */
const MIN_FONT_SIZE = '12px'
const isTapSize = (size: number) => size >= 88 && size < 104

/** Converts rpx to rem: the phone frame is 750rpx wide, and 100rpx are 1rem. */
export const rpxToRem = (size: number) => `${+(size / 100).toFixed(4)}rem`

/**
 * Converts a width or height in rpx to rem. A size from 88 to 103rpx is taken for that of a button, and never gets
 * smaller than `MIN_TAP_SIZE`.
 */
export const rpxToCssSize = (size: number) => isTapSize(size) ? `max(${MIN_TAP_SIZE}, ${rpxToRem(size)})` : rpxToRem(size)

export const rpxToReadableFontSize = (size: number) => `max(${MIN_FONT_SIZE}, ${rpxToRem(size)})`

/** CSS sizes that were already converted. They are kept because every row of a list converts the same ones. */
const cache = new Map<string, string>()

/** Converts a CSS size such as "36rpx" or "100% 778rpx" to rem; "vw" is relative to the phone frame. */
export function convertRpxInCss(size: string): string {
  const converted = cache.get(size) ?? convertSizes(size)
  cache.set(size, converted)
  return converted
}

function convertSizes(size: string): string {
  return size.replace(/(-?(?:\d+(?:\.\d+)?|\.\d+))(rpx|vw)/g, (_, value, unit) => rpxToCssSize(unit === 'vw' ? value * 7.5 : Number(value)))
}
