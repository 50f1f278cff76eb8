/** Nobody looks for a word so far down in one message; a plain look at its text finds it all the same. */
const LONGEST = 10_000
const DIGITS = 4
const codes = new Map<string, string>()

function codeOf(letter: string): string {
  let code = codes.get(letter)
  if (!code) {
    code = letter.codePointAt(0)!.toString(36).padStart(DIGITS, '0')
    codes.set(letter, code)
  }
  return code
}

const lettersOf = (text: string) => [...text.slice(0, LONGEST).toLowerCase().replace(/\s/g, ' ')]

/**
 * What a text is found by: each of its letters and each pair of neighbours, as words that no punctuation breaks.
 * Most Chinese words have two letters, so they are found without reading any text.
 */
export function wordsOf(text: string): string {
  const words = new Set<string>()
  let last = ''
  for (const letter of lettersOf(text)) {
    const code = codeOf(letter)
    words.add(code)
    if (last)
      words.add(last + code)
    last = code
  }
  return [...words].join(' ')
}

/** All of these stand in a text that contains the keyword. */
export function wordsFor(keyword: string): string {
  const letters = lettersOf(keyword).map(codeOf)
  return letters.length === 1 ? letters[0] : [...new Set(letters.slice(1).map((code, index) => letters[index] + code))].join(' ')
}

/** The words alone say it: no longer word, no kind of blank needs a look at the text. */
export const isCertain = (keyword: string): boolean => !/\s/.test(keyword) && [...keyword].length <= 2
