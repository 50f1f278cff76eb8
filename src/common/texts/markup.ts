const ENTITIES: Record<string, string> = { nbsp: '\u00A0', lt: '<', gt: '>', quot: '"', amp: '&' }

/**
 * Converts the simple HTML in notices and in robots' messages to plain text. Don't use it for users' messages, which
 * are shown as typed.
 */
export function markupToText(text: string): string {
  return text
    .replace(/<br\b[^<>]*>|<\/(?:div|p)>(?=.)/gis, '\n')
    .replace(/<\/?(?:div|span|p)\b[^<>]*>/gi, '')
    .replace(/&(nbsp|lt|gt|quot|amp);/g, (_, name) => ENTITIES[name])
}
