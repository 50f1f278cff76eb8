/**
 * For each letter in `LETTERS`, the first Chinese character in pinyin order. `Intl.Collator` sorts by pinyin, so a
 * character's letter can be found without a dictionary.
 */
const FIRST_CHARACTERS = '吖八嚓哒妸发旮哈讥咔垃呣拏喔妑七呥仨他屲夕丫帀'
const LETTERS = 'ABCDEFGHJKLMNOPQRSTWXYZ'

/** Letters of surnames whose first character is pronounced differently in other words */
const SURNAMES: Record<string, string> = {
  万俟: 'M',
  长孙: 'Z',
  尉迟: 'Y',
  曾: 'Z',
  单: 'S',
  解: 'X',
  仇: 'Q',
  查: 'Z',
  翟: 'Z',
  朴: 'P',
  区: 'O',
  乐: 'Y',
  员: 'Y',
  召: 'S',
  种: 'C',
  繁: 'P',
  覃: 'Q',
  秘: 'B',
  洗: 'X',
  晟: 'S',
}

/** The group for names that begin with neither a Latin letter nor a Chinese character; listed last */
export const OTHER_NAMES = '#'

export const nameCollator = new Intl.Collator('zh-CN-u-co-pinyin')

const cache = new Map<string, string>()

function letterOf(character: string): string {
  const [latin] = character.normalize('NFD').toUpperCase()
  if (latin >= 'A' && latin <= 'Z')
    return latin
  if (!/\p{Script=Han}/u.test(character))
    return OTHER_NAMES
  let index = 0
  while (index + 1 < LETTERS.length && nameCollator.compare(FIRST_CHARACTERS[index + 1], character) <= 0)
    index++
  return LETTERS[index]
}

export function getWordsCode(name: string): string {
  const [first = ''] = name.trim()
  const surname = SURNAMES[name.trim().slice(0, 2)] ?? SURNAMES[first]
  if (surname)
    return surname
  let letter = cache.get(first)
  if (!letter)
    cache.set(first, letter = letterOf(first))
  return letter
}
