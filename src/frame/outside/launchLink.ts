import { readJson } from '@/common/json'

const SCHEME = 'kvtim://'

/** The record that a link of the app's scheme carries, plain or percent-encoded; nothing when it holds none. */
export function readLaunchLink(text: string): Record<string, unknown> | undefined {
  const start = text.indexOf(SCHEME)
  if (start < 0)
    return undefined
  const carried = text.slice(start + SCHEME.length)
  let decoded = carried
  try {
    decoded = decodeURIComponent(carried)
  }
  catch { /* a stray "%" means that it wasn't encoded */ }
  return readJson(carried) ?? readJson(decoded)
}
