/** Maximum depth of JSON from other users, because processing very deep objects would overflow the stack */
const MAX_DEPTH = 30

export function isWithinMaxDepth(value: unknown, remainingDepth = MAX_DEPTH): boolean {
  return value === null || typeof value !== 'object' || (remainingDepth > 0 && Object.values(value).every(one => isWithinMaxDepth(one, remainingDepth - 1)))
}

/**
 * Returns the object or list in a JSON text, or undefined for anything else. An object that is parsed already is
 * returned unchanged.
 */
export function tryParseJson<T extends object>(text: unknown): T | undefined {
  if (text !== null && typeof text === 'object')
    return text as T
  // Try only texts that begin like an object or list: most aren't JSON, and catching a parse error is slow.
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
