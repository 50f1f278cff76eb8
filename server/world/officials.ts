import type { SignName } from '../pictures/logos'
import type { Stored } from './collection'
import { collection } from './collection'

export interface Official extends Stored {
  /** The public account number */
  account: string
  name: string
  description: string
  /** The first message to a new follower */
  greet: string
  webhook: string
  website: string
  /** Stands where nobody has sent a picture. */
  sign?: SignName
}

export interface OfficialMenu extends Stored {
  serverId: number
  parentId: number
  name: string
  sort: number
  type: number
  code?: string
  /** The address that a tap opens, or the account's answer */
  content: string
}

export interface Follow extends Stored {
  uid: number
  serverId: number
}

export const officials = collection<Official>('officials')
export const officialMenus = collection<OfficialMenu>('officialMenus')
export const officialMenusOf = officialMenus.index(menu => menu.serverId)
export const follows = collection<Follow>('follows')
export const followsOf = follows.index(follow => follow.uid)
