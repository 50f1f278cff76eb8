export type PasswordLevel = 1 | 2 | 3

const LETTERS = /^[a-z]+$/i
const NUMBER = /^\s*(?:[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?\s*)?$/i
const CLASSES = [/[A-Z]/, /[a-z]/, /\d/, /[^A-Z\d]/i]
const MIN_LENGTH = 8

const countMatching = (text: string, ...signs: RegExp[]) => signs.filter(sign => sign.test(text)).length

/** 1 weak, 2 medium, 3 strong. A text without a clear level keeps the previous one. */
export function passwordLevel(text: string, before?: PasswordLevel): PasswordLevel | undefined {
  if (countMatching(text, ...CLASSES) >= 3)
    return 3
  if (countMatching(text, /[a-z]/i, /\d/) === 2)
    return 2
  return LETTERS.test(text) || NUMBER.test(text) ? 1 : before
}

export function isGoodPassword(text: string): boolean {
  return text.length >= MIN_LENGTH && countMatching(text, /[a-z]/i, /\d/) === 2
}
