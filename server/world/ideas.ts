import type { Stored } from './collection'
import { collection } from './collection'

/** What a user has told the service desk, and what it has answered */
export interface Idea extends Stored {
  uid: number
  /** 0: the user's own */
  ideaUser: number
  typeName: string
  content: string
  /** Names of files that the desk has got */
  pictures: string[]
  contactWay: string
  createTime: number
}

export const IDEA_TYPES = ['功能建议', '使用问题', '内容与安全', '账号与支付', '其他']

export const ideas = collection<Idea>('ideas')
export const ideasOf = ideas.index(idea => idea.uid)
