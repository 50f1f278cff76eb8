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
  /** URLs of the uploaded pictures */
  imgList: string[]
  typeId: number
  typeName: string
  /** How to contact the user; optional */
  contactWay: string
}

export const FROM_USER = 0

/** A message between the user and the support team */
export const ideaEntry = record({
  /** `FROM_USER`, or a reply of the support team */
  ideaUser: number,
  typeName: text,
  content: longText,
  imgList: optional(list(longText)),
  createTime: scalar,
})
export type IdeaEntry = Infer<typeof ideaEntry>
