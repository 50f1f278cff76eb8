import type { Infer } from '@/common/schema'
import { id, list, longText, number, optional, record, scalar, text } from '@/common/schema'

export const IDEA_LIMITS = { text: 300, pictures: 4 } as const

export const ideaType = record({
  id,
  typeName: text,
})
export type IdeaType = Infer<typeof ideaType>

export interface NewIdea {
  content: string
  /** URLs of the pictures uploaded with the feedback */
  imgList: string[]
  typeId: number
  typeName: string
  /** How the support team can reach the user, such as a telephone number; may be empty */
  contactWay: string
}

export const FROM_USER = 0

/** A message in the user's conversation with the support team */
export const ideaEntry = record({
  /** Who wrote the message: `FROM_USER`, or another number for the support team */
  ideaUser: number,
  typeName: text,
  content: longText,
  imgList: optional(list(longText)),
  createTime: scalar,
})
export type IdeaEntry = Infer<typeof ideaEntry>
