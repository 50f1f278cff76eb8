import type { Reply } from './multipart'
import { readJson } from '@/common/json'

/**
 * Whether a reply is the server's own word: JSON with a `code`, or an empty yes. All else comes from somebody in
 * between, whatever its status, and nobody knows whether the server has acted.
 */
export const isWord = ({ status, text }: Reply, body = readJson<{ code?: unknown }>(text)): boolean =>
  body ? /^-?\d+$/.test(String(body.code)) : !text && status >= 200 && status < 300
