/** Maximum depth of JSON from other users; deeper objects would overflow the stack when processed. */
const MAX_DEPTH = 30

export function isWithinMaxDepth(value: unknown, remainingDepth = MAX_DEPTH): boolean {
  return value === null || typeof value !== 'object' || (remainingDepth > 0 && Object.values(value).every(one => isWithinMaxDepth(one, remainingDepth - 1)))
}

/** Parses a text that contains a JSON object or list; returns undefined for anything else. */
export function readJson<T extends object>(text: unknown): T | undefined {
  if (text !== null && typeof text === 'object')
    return text as T
  // Most texts aren't JSON, and catching errors is slow.
  if (typeof text !== 'string' || !/^\s*[[{]/.test(text))
    return undefined
  try {
    const value = JSON.parse(text)
    return value !== null && typeof value === 'object' ? value : undefined
  }
  catch {
    return undefined
  }
}
