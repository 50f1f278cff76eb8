import type { MessageTitle } from '@/wire/packet'
import { pickFieldsFromJson } from '@/common/schema'

const TITLE = { name: 'name', userType: 'text', qt: 'number', robotAt: 'numbers', marked: 'numbers', age: 'number' } as const

/** Parses the `title` of a message: not a heading, but JSON with details such as the id of the quoted message. */
export function parseMessageTitleJson(title: unknown): MessageTitle {
  const { marked, ...fields } = pickFieldsFromJson(title, TITLE) ?? {}
  return { ...fields, marked: marked?.length === 2 ? [marked[0], marked[1]] : undefined }
}
