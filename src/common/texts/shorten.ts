/** Cuts off a text with more than `length` characters: keeps the first `length + 1` and appends "...". */
export function get_text_length(text: string, length = 10): string {
  const characters = [...text]
  return characters.length > length ? `${characters.slice(0, length + 1).join('')}...` : text
}
