/*
 * Turns a list of people into lettered sections. The people are sorted by displayed name first and
 * then distributed over a map, so each group keeps that order. The groups themselves are sorted by
 * letter at the end.
 */
import type { Id } from '@/common/ids'
import { sameId } from '@/common/ids'
import { getWordsCode, nameCollator, OTHER_NAMES } from '@/common/texts/letters'

export interface Contact {
  id: number
  name: string
  alias: string
}

export interface LetterGroup<Person> {
  letter: string
  data: Person[]
}

export const aliasOrName = ({ alias, name }: Contact): string => alias || name

/** Groups people by the first letter of their displayed name, without the signed-in user. */
export function groupByLetter<Person extends Contact>(people: readonly Person[], me: Id | undefined): LetterGroup<Person>[] {
  const groups = new Map<string, Person[]>()
  const sorted = people
    .filter(person => !sameId(person.id, me))
    .sort((one, other) => nameCollator.compare(aliasOrName(one), aliasOrName(other)))
  for (const person of sorted) {
    const letter = getWordsCode(aliasOrName(person))
    const known = groups.get(letter)
    if (known)
      known.push(person)
    else
      groups.set(letter, [person])
  }
  // "#" would sort before "A", but "~" sorts after "Z", so the group for other names comes last.
  const place = (letter: string) => letter === OTHER_NAMES ? '~' : letter
  return [...groups]
    .map(([letter, data]) => ({ letter, data }))
    .sort((one, other) => place(one.letter) < place(other.letter) ? -1 : 1)
}
