/** A size that comes as text, such as "36rpx" or "100% 778rpx", as a style takes it; "vw" counts the phone frame. */
export function rpx(size: string): string {
  return size.replace(/(-?(?:\d+(?:\.\d+)?|\.\d+))(rpx|vw)/g, (_, value, unit) => {
    const hundredths = unit === 'vw' ? value * 7.5 : value
    return `${+(hundredths / 100).toFixed(4)}rem`
  })
}
