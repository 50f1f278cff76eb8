/** A text above the length keeps one character more than it, and "...". */
export function get_text_length(text: string, length = 10): string {
  const characters = [...text]
  return characters.length > length ? `${characters.slice(0, length + 1).join('')}...` : text
}
