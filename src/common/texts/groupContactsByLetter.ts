/*
 * Builds the sections of an address book from a flat list of contacts: filter, sort by displayed
 * name, collect by letter, then order the letters.
 */
import type { Id } from '@/common/ids'
import { sameId } from '@/common/ids'
import { getWordsCode, nameCollator, OTHER_NAMES } from '@/common/texts/letters'

export interface NamedContact {
  id: number
  name: string
  alias: string
}

export interface LetterGroup<Person> {
  letter: string
  data: Person[]
}

export const aliasOrName = ({ alias, name }: NamedContact): string => alias || name

/**
 * Groups contacts by the first letter of their alias or name, as address books do. Leaves out the signed-in user, `me`.
 */
export function groupContactsByLetter<Person extends NamedContact>(people: readonly Person[], me: Id | undefined): LetterGroup<Person>[] {
  const groups = new Map<string, Person[]>()
  // `filter` returns a new array, so sorting it leaves the caller's list unchanged.
  const sorted = people
    .filter(person => !sameId(person.id, me))
    .sort((one, other) => nameCollator.compare(aliasOrName(one), aliasOrName(other)))
  for (const person of sorted) {
    // Some letters come from a table of surnames and needn't follow the sort order. The map
    // gathers such contacts even if they aren't adjacent.
    const letter = getWordsCode(aliasOrName(person))
    const group = groups.get(letter)
    if (group)
      group.push(person)
    else
      groups.set(letter, [person])
  }
  const sortKeyOf = (letter: string) => letter === OTHER_NAMES ? '~' : letter
  // Letters are unique as keys of the map, so the comparison needs no case for equal ones.
  return [...groups]
    .map(([letter, data]) => ({ letter, data }))
    .sort((one, other) => sortKeyOf(one.letter) < sortKeyOf(other.letter) ? -1 : 1)
}
