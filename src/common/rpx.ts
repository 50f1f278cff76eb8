/** On the smallest phones 88rpx are less than what a finger hits for sure. */
const SMALLEST_TARGET = '44px'
const isTarget = (size: number) => size >= 88 && size < 104

/** A number of rpx as styles take it: 750 are the width of the phone frame, 100 are 1rem. */
export const inRem = (size: number) => `${+(size / 100).toFixed(4)}rem`

/** The same for a width or a height: what is large enough to tap stays so everywhere. */
export const edge = (size: number) => isTarget(size) ? `max(${SMALLEST_TARGET}, ${inRem(size)})` : inRem(size)

/** Few sizes are asked for again and again, by each row of a list. */
const known = new Map<string, string>()

/** A size that comes as text, such as "36rpx" or "100% 778rpx", as a style takes it; "vw" counts the phone frame. */
export function rpx(size: string): string {
  const read = known.get(size) ?? inStyle(size)
  known.set(size, read)
  return read
}

function inStyle(size: string): string {
  return size.replace(/(-?(?:\d+(?:\.\d+)?|\.\d+))(rpx|vw)/g, (_, value, unit) => edge(unit === 'vw' ? value * 7.5 : Number(value)))
}
