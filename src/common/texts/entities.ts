const ENTITY = /&(?:#\d{1,7}|#x[\da-f]{1,6}|[a-z][a-z\d]{1,31});/gi

/** Decodes HTML entities such as "&lt;" to plain text. The result must not be used as HTML. */
export function decodeEntities(text: string): string {
  const parser = text.includes('&') ? new DOMParser() : undefined
  // Each entity is parsed separately, so that no other part of the text is treated as HTML.
  return parser ? text.replace(ENTITY, entity => parser.parseFromString(`<i>${entity}`, 'text/html').body.textContent ?? entity) : text
}
