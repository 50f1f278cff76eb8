/** Returns a word for a hotel's rating. Returns '' if there is no rating or it is exactly 2, 3 or 4. */
export function describeHotelRating(score: string | number | undefined): string {
  const value = Number(score || Number.NaN)
  if (value === 5)
    return '非常好'
  if (value > 4 && value < 5)
    return '很好'
  if (value > 3 && value < 4)
    return '一般'
  if (value > 2 && value < 3)
    return '较差'
  return value < 2 ? '差' : ''
}
