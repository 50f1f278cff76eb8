import type { RawResponse } from './sendMultipartRequest'
import { tryParseJson } from '@/common/json'

/**
 * Whether a response comes from the server itself: JSON with a `code`, or an empty success. Otherwise a proxy has
 * answered, and the server may or may not have handled the request.
 */
export const isServerResponse = ({ status, text }: RawResponse, body = tryParseJson<{ code?: unknown }>(text)): boolean =>
  body ? /^-?\d+$/.test(String(body.code)) : !text && status >= 200 && status < 300
