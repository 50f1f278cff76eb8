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
