const two = (value: number) => String(value).padStart(2, '0')

/** 65 seconds are "00:01:05". */
export function clockText(seconds: number): string {
  return [seconds / 3600, seconds / 60 % 60, seconds % 60].map(part => two(Math.floor(part))).join(':')
}
