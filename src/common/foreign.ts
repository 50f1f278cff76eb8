/** Marks that turn the direction of what follows them: a file "gpj.exe" would read "exe.jpg". */
const TURNS = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g

/** Half a character is none: addresses can't hold it. */
export const wholeText = (text: string): string => text.replace(/\p{Surrogate}/gu, '')

/** A name as it stands in a line among others; nothing where a server sent none */
export const plainName = (name: string | null | undefined): string => (name ?? '').replace(TURNS, '')

/** No name, title or address that means well is longer. */
export const LONGEST = 2000
/** As much of what others wrote as is drawn where it doesn't go on elsewhere */
export const beginningOf = (text: string | null | undefined): string => (text ?? '').slice(0, LONGEST)
