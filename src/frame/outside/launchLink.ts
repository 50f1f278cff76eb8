import { tryParseJson } from '@/common/json'

const SCHEME = 'kvtim://'

/**
 * Parses the JSON in a link with the app's own URL scheme, whether percent-encoded or not. Returns undefined if the
 * text contains no such link.
 */
export function parseLaunchLinkJson(text: string): Record<string, unknown> | undefined {
  const start = text.indexOf(SCHEME)
  if (start < 0)
    return undefined
  const encoded = text.slice(start + SCHEME.length)
  let decoded = encoded
  try {
    decoded = decodeURIComponent(encoded)
  }
  catch { /* Invalid encoding means that the text wasn't encoded. */ }
  return tryParseJson(encoded) ?? tryParseJson(decoded)
}
