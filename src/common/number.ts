/** Formats a distance in km, rounded up: 0.5 is "500米以内", 1.2 is "2公里以内". */
export function get_distance(km: number | string, suffix = '以内'): string {
  const distance = Number(km)
  if (distance >= 1)
    return `${Math.ceil(distance)}公里${suffix}`
  // `toFixed` removes floating-point errors, which would be rounded up to another metre.
  return `${Math.max(1, Math.ceil(+(distance * 1000).toFixed(6)))}米${suffix}`
}

const TEN_THOUSAND = 10_000

/** Shortens counts from 10,000 on: 12,345 is "1.2万". Returns '' if the count is unknown. */
export function intercept(count?: number): string {
  if (count === undefined)
    return ''
  return count < TEN_THOUSAND ? String(count) : `${Math.floor(count / (TEN_THOUSAND / 10)) / 10}万`
}

export function fill_in_zero(value: number | string, width = 2): string {
  return String(value).padStart(width, '0')
}

/** Formats the length of a sound or video in minutes and seconds, such as "01:05". */
export function formatMinutesAndSeconds(seconds: number): string {
  const roundedSeconds = Math.max(0, Math.round(seconds))
  return `${fill_in_zero(Math.floor(roundedSeconds / 60))}:${fill_in_zero(roundedSeconds % 60)}`
}

const KB = 1024
const MB = KB * KB
const GB = MB * KB

export function format_file_size(bytes: number): string {
  if (bytes < KB)
    return `${bytes}B`
  if (bytes < MB)
    return `${(bytes / KB).toFixed(2)}KB`
  return bytes < GB ? `${(bytes / MB).toFixed(2)}MB` : `${(bytes / GB).toFixed(2)}GB`
}
