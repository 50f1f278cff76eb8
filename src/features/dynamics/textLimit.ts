/** So many lines have room on one screen, with so many characters each. */
const LINES = 18
const CHARACTERS = 12

/** How many lines a text takes on a post without pictures */
export const linesOf = (text: string): number => text.split('\n').reduce((lines, line) => lines + Math.max(1, Math.ceil(line.length / CHARACTERS)), 0)

/** Whether a text fits on the screen that it will fill */
export function fitsScreen(text: string): boolean {
  const breaks = text.match(/\r?\n/g)?.length ?? 0
  return breaks + Math.round(text.length / CHARACTERS) <= LINES
}
