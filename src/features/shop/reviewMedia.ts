/** Whether a file of a review is a video, judged by its extension: reviews contain only the URLs of their files. */
export const isVideoUrl = (address: string): boolean => /\.(?:mp4|mov|m4v|webm|3gp|mkv)(?:$|\?)/i.test(address)

const YEAR_S = 31_536_000
const MONTH_S = 2_592_000
const DAY_S = 86_400
const HOUR_S = 3600

/** Formats how long ago a review was written, for example "3天前"; empty if it's less than an hour. */
export function formatReviewAge(time: number, now: number): string {
  const seconds = Math.floor((now - time) / 1000)
  if (seconds >= YEAR_S)
    return `${Math.floor(seconds / YEAR_S)}年前`
  if (seconds >= MONTH_S)
    return `${Math.floor(seconds / MONTH_S)}个月前`
  if (seconds >= DAY_S)
    return `${Math.floor(seconds / DAY_S)}天前`
  return seconds >= HOUR_S ? '今天' : ''
}
