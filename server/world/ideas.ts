import type { Stored } from './collection'
import { defineCollection } from './collection'

/** A message between a user and the service desk: feedback or a reply */
export interface Idea extends Stored {
  uid: number
  /** Who has written the message: 0 is the user, any other value the service desk. */
  ideaUser: number
  typeName: string
  content: string
  /** File names of the attached pictures */
  pictures: string[]
  contactWay: string
  createTime: number
}

export const IDEA_TYPES = ['功能建议', '使用问题', '内容与安全', '账号与支付', '其他']

export const ideas = defineCollection<Idea>('ideas')
export const ideasOf = ideas.index(idea => idea.uid)
