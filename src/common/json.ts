/** Deeper than anything that means well. Who walks through what others sent, or writes it down, runs out of room somewhere below. */
const DEEPEST = 30

export function isShallow(value: unknown, room = DEEPEST): boolean {
  return value === null || typeof value !== 'object' || (room > 0 && Object.values(value).every(one => isShallow(one, room - 1)))
}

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
