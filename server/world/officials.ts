import type { SignName } from '../pictures/logos'
import type { Stored } from './collection'
import { defineCollection } from './collection'

export interface Official extends Stored {
  /** The public id by which users find the account */
  account: string
  name: string
  description: string
  /** Sent to every new follower */
  greet: string
  webhook: string
  website: string
  /** Drawn picture, used until somebody uploads one */
  sign?: SignName
}

export interface OfficialMenu extends Stored {
  serverId: number
  parentId: number
  name: string
  sort: number
  type: number
  code?: string
  /** The address to open, or the text that the account replies */
  content: string
}

export interface Follow extends Stored {
  uid: number
  serverId: number
}

export const officials = defineCollection<Official>('officials')
export const officialMenus = defineCollection<OfficialMenu>('officialMenus')
export const officialMenusOf = officialMenus.index(menu => menu.serverId)
export const follows = defineCollection<Follow>('follows')
export const followsOf = follows.index(follow => follow.uid)
