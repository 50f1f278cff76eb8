export type PasswordLevel = 1 | 2 | 3

const LETTERS = /^[a-z]+$/i
const NUMBER = /^\s*(?:[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?\s*)?$/i
const CLASSES = [/[A-Z]/, /[a-z]/, /\d/, /[^A-Z\d]/i]
const MIN_LENGTH = 8

const countMatching = (text: string, ...patterns: RegExp[]) => patterns.filter(sign => sign.test(text)).length

/**
 * Returns 1 for a weak password, 2 for a medium and 3 for a strong one. A text that fits no level, such as "!!!", keeps
 * the previous level.
 */
export function ratePasswordStrength(text: string, previousLevel?: PasswordLevel): PasswordLevel | undefined {
  if (countMatching(text, ...CLASSES) >= 3)
    return 3
  if (countMatching(text, /[a-z]/i, /\d/) === 2)
    return 2
  return LETTERS.test(text) || NUMBER.test(text) ? 1 : previousLevel
}

export function isAcceptablePassword(text: string): boolean {
  return text.length >= MIN_LENGTH && countMatching(text, /[a-z]/i, /\d/) === 2
}
