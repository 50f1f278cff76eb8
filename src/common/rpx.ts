/** Smallest size that can be tapped reliably, larger than 88rpx on very small phones */
const MIN_TAP_SIZE = '44px'
const isTapSize = (size: number) => size >= 88 && size < 104

/** Converts rpx to rem: the phone frame is 750rpx wide, and 100rpx are 1rem. */
export const toRem = (size: number) => `${+(size / 100).toFixed(4)}rem`

/** Converts a width or height to rem, keeping buttons large enough to tap. */
export const toTappableSize = (size: number) => isTapSize(size) ? `max(${MIN_TAP_SIZE}, ${toRem(size)})` : toRem(size)

/** Cache for sizes that many list rows use */
const cache = new Map<string, string>()

/** Converts a CSS size such as "36rpx" or "100% 778rpx" to rem; "vw" is relative to the phone frame. */
export function rpx(size: string): string {
  const read = cache.get(size) ?? convertSizes(size)
  cache.set(size, read)
  return read
}

function convertSizes(size: string): string {
  return size.replace(/(-?(?:\d+(?:\.\d+)?|\.\d+))(rpx|vw)/g, (_, value, unit) => toTappableSize(unit === 'vw' ? value * 7.5 : Number(value)))
}
