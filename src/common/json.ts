/** The record or list that a text holds, or nothing when it holds no JSON of that kind. */
export function readJson<T extends object>(text: unknown): T | undefined {
  if (text !== null && typeof text === 'object')
    return text as T
  // Plain texts are many, and a try that throws is slow.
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
