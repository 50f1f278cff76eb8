const ENTITIES: Record<string, string> = { nbsp: '\u00A0', lt: '<', gt: '>', quot: '"', amp: '&' }

/**
 * The plain text of what notices and robots write with a few marks for its shape.
 * Not for what people write: that stands as typed.
 */
export function readMarkup(text: string): string {
  return text
    .replace(/<br\b[^<>]*>|<\/(?:div|p)>(?=.)/gis, '\n')
    .replace(/<\/?(?:div|span|p)\b[^<>]*>/gi, '')
    .replace(/&(nbsp|lt|gt|quot|amp);/g, (_, name) => ENTITIES[name])
}
