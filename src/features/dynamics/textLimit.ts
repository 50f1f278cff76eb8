/** A post's text must fit on one screen: at most this many lines, with about this many characters each. */
const MAX_LINES = 18
const CHARACTERS_PER_LINE = 12

/** Estimates how many lines a text takes on a post without pictures. */
export const estimateLineCount = (text: string): number => text.split('\n').reduce((lines, line) => lines + Math.max(1, Math.ceil(line.length / CHARACTERS_PER_LINE)), 0)

export function textFitsOneScreen(text: string): boolean {
  const breaks = text.match(/\r?\n/g)?.length ?? 0
  return breaks + Math.round(text.length / CHARACTERS_PER_LINE) <= MAX_LINES
}
