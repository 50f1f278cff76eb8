/** Only the beginning of a very long message is indexed. */
const MAX_LENGTH = 10_000
const DIGITS = 4
const codes = new Map<string, string>()

function encodeLetter(letter: string): string {
  let code = codes.get(letter)
  if (!code) {
    code = letter.codePointAt(0)!.toString(36).padStart(DIGITS, '0')
    codes.set(letter, code)
  }
  return code
}

const lettersOf = (text: string) => [...text.slice(0, MAX_LENGTH).toLowerCase().replace(/\s/g, ' ')]

/**
 * Creates the index words of a text: each character and each pair of adjacent ones, encoded so that punctuation doesn't
 * split them. This finds most Chinese words, which have two characters, without reading any message.
 */
export function createIndexWords(text: string): string {
  const words = new Set<string>()
  let last = ''
  for (const letter of lettersOf(text)) {
    const code = encodeLetter(letter)
    words.add(code)
    if (last)
      words.add(last + code)
    last = code
  }
  return [...words].join(' ')
}

/** Creates the index words that every text with the keyword has, though other texts may have them, too. */
export function createQueryWords(keyword: string): string {
  const letters = lettersOf(keyword).map(encodeLetter)
  return letters.length === 1 ? letters[0] : [...new Set(letters.slice(1).map((code, index) => letters[index] + code))].join(' ')
}

/** Whether the index alone proves that a text contains a keyword: one of at most two characters, without spaces */
export const isIndexSufficient = (keyword: string): boolean => !/\s/.test(keyword) && [...keyword].length <= 2
