import type { SignName } from '../pictures/logos'
import type { Stored } from './collection'
import { defineCollection } from './collection'

export interface Official extends Stored {
  /** The official account's short name in Latin letters, such as "citylife"; the app displays `name`. */
  account: string
  name: string
  description: string
  /** The first message that every new follower gets */
  greet: string
  webhook: string
  website: string
  /** Which drawn logo the official account has until somebody uploads a picture */
  sign?: SignName
}

export interface OfficialMenu extends Stored {
  serverId: number
  parentId: number
  name: string
  sort: number
  type: number
  code?: string
  /** What the menu item does: the address that it opens, or the text that the official account replies */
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
