import { ajax } from './client'

export interface IdeaType {
  id: number
  typeName: string
}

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
export interface IdeaEntry {
  /** `OF_USER`, or the desk's answer */
  ideaUser: number
  typeName: string
  content: string
  imgList?: string[]
  createTime: number | string
}

export const userIdeaTypeList = () => ajax<IdeaType[]>({ url: '/userIdeaType/list', needToken: true })
export const userIdeaInitiateIdea = (idea: NewIdea) => ajax({ url: '/userIdea/initiateIdea', method: 'POST', data: idea, isJson: true, needToken: true })
export const userIdeaList = () => ajax<IdeaEntry[]>({ url: '/userIdea/list', needToken: true, isList: true })
