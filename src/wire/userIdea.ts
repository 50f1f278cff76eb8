import type { Read } from '@/common/read'
import { id, list, longText, maybe, number, record, scalar, text } from '@/common/read'

export const ideaType = record({
  id,
  typeName: text,
})
export type IdeaType = Read<typeof ideaType>

export interface NewIdea {
  content: string
  /** Addresses of the uploaded pictures */
  imgList: string[]
  typeId: number
  typeName: string
  /** How to reach the user; empty for none */
  contactWay: string
}

export const OF_USER = 0

/** One word in the talk with the service desk */
export const ideaEntry = record({
  /** `OF_USER`, or the desk's answer */
  ideaUser: number,
  typeName: text,
  content: longText,
  imgList: maybe(list(longText)),
  createTime: scalar,
})
export type IdeaEntry = Read<typeof ideaEntry>
