/** 0.5 km read "500米以内", 1.2 km "2公里以内". */
export function get_distance(km: number | string, suffix = '以内'): string {
  const distance = Number(km)
  if (distance >= 1)
    return `${Math.ceil(distance)}公里${suffix}`
  // Metres that only arithmetic added don't count.
  return `${Math.max(1, Math.ceil(+(distance * 1000).toFixed(6)))}米${suffix}`
}

const TEN_THOUSAND = 10_000

/** Counts from 10,000 on in 万, cut to one decimal: 12,345 is "1.2万". Nothing for a count that isn't known. */
export function intercept(count?: number): string {
  if (count === undefined)
    return ''
  return count < TEN_THOUSAND ? String(count) : `${Math.floor(count / (TEN_THOUSAND / 10)) / 10}万`
}

export function fill_in_zero(value: number | string, width = 2): string {
  return String(value).padStart(width, '0')
}

/** The length of a sound or a video: "01:05" */
export function playingTime(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds))
  return `${fill_in_zero(Math.floor(whole / 60))}:${fill_in_zero(whole % 60)}`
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
