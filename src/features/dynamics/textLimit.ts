/** Lines that fit on one screen, and characters that fit on a line */
const MAX_LINES = 18
const CHARACTERS_PER_LINE = 12

/** Returns how many lines a text takes on a post without pictures. */
export const countLines = (text: string): number => text.split('\n').reduce((lines, line) => lines + Math.max(1, Math.ceil(line.length / CHARACTERS_PER_LINE)), 0)

export function fitsScreen(text: string): boolean {
  const breaks = text.match(/\r?\n/g)?.length ?? 0
  return breaks + Math.round(text.length / CHARACTERS_PER_LINE) <= MAX_LINES
}
