export type PasswordLevel = 1 | 2 | 3

const LETTERS = /^[a-z]+$/i
const NUMBER = /^\s*(?:[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?\s*)?$/i
const CLASSES = [/[A-Z]/, /[a-z]/, /\d/, /[^A-Z\d]/i]
const SHORTEST = 8

const has = (text: string, ...signs: RegExp[]) => signs.filter(sign => sign.test(text)).length

/** 1 weak, 2 middling, 3 strong. A text that says neither keeps the level of the one before it. */
export function passwordLevel(text: string, before?: PasswordLevel): PasswordLevel | undefined {
  if (has(text, ...CLASSES) >= 3)
    return 3
  if (has(text, /[a-z]/i, /\d/) === 2)
    return 2
  return LETTERS.test(text) || NUMBER.test(text) ? 1 : before
}

export function isGoodPassword(text: string): boolean {
  return text.length >= SHORTEST && has(text, /[a-z]/i, /\d/) === 2
}
