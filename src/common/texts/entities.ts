const ENTITY = /&(?:#\d{1,7}|#x[\da-f]{1,6}|[a-z][a-z\d]{1,31});/gi

/** Texts may come with characters written as HTML does, "&lt;" or "&hearts;". What they stand for is text, and never markup. */
export function decodeEntities(text: string): string {
  const parser = text.includes('&') ? new DOMParser() : undefined
  // One entity at a time: nothing else of the text is read as HTML.
  return parser ? text.replace(ENTITY, entity => parser.parseFromString(`<i>${entity}`, 'text/html').body.textContent ?? entity) : text
}
