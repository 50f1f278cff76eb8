/**
 * The letter under which a name is listed. The platform's own Chinese order runs by pinyin, so a character
 * belongs to the last of these that doesn't stand behind it; no table of characters has to be loaded.
 */
const FIRST_OF_LETTER = '吖八嚓哒妸发旮哈讥咔垃呣拏喔妑七呥仨他屲夕丫帀'
const LETTERS = 'ABCDEFGHJKLMNOPQRSTWXYZ'

/** Characters that are read in another way when they are a surname */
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

/** Names that begin with neither a letter nor a Chinese character, behind all the others */
export const OTHER_NAMES = '#'

export const nameOrder = new Intl.Collator('zh-CN-u-co-pinyin')

const known = new Map<string, string>()

function letterOf(character: string): string {
  const [latin] = character.normalize('NFD').toUpperCase()
  if (latin >= 'A' && latin <= 'Z')
    return latin
  if (!/\p{Script=Han}/u.test(character))
    return OTHER_NAMES
  let found = 0
  while (found + 1 < LETTERS.length && nameOrder.compare(FIRST_OF_LETTER[found + 1], character) <= 0)
    found++
  return LETTERS[found]
}

export function getWordsCode(name: string): string {
  const [first = ''] = name.trim()
  const surname = SURNAMES[name.trim().slice(0, 2)] ?? SURNAMES[first]
  if (surname)
    return surname
  let letter = known.get(first)
  if (!letter)
    known.set(first, letter = letterOf(first))
  return letter
}
