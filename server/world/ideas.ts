import type { Stored } from './collection'
import { defineCollection } from './collection'

/** A message between a user and the service desk: feedback or a reply */
export interface Idea extends Stored {
  uid: number
  /** Whose message it is; 0: the user's */
  ideaUser: number
  typeName: string
  content: string
  /** Names of the uploaded pictures */
  pictures: string[]
  contactWay: string
  createTime: number
}

export const IDEA_TYPES = ['功能建议', '使用问题', '内容与安全', '账号与支付', '其他']

export const ideas = defineCollection<Idea>('ideas')
export const ideasOf = ideas.index(idea => idea.uid)
