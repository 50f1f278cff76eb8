import type { MessageTitle } from '@/wire/packet'
import { readFields } from '@/common/schema'

const TITLE = { name: 'name', userType: 'text', qt: 'number', robotAt: 'numbers', marked: 'numbers', age: 'number' } as const

/** Reads a message's title, which is JSON with additional fields. */
export function readTitle(title: unknown): MessageTitle {
  const { marked, ...fields } = readFields(title, TITLE) ?? {}
  return { ...fields, marked: marked?.length === 2 ? [marked[0], marked[1]] : undefined }
}
