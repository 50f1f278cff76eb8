/** So many lines have room on one screen, with so many characters each. */
const LINES = 18
const CHARACTERS = 12

/** Whether a text fits on the screen that it will fill */
export function fitsScreen(text: string): boolean {
  const breaks = text.match(/\r?\n/g)?.length ?? 0
  return breaks + Math.round(text.length / CHARACTERS) <= LINES
}
