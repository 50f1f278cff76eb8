import { ajax } from './client'

interface BlackLists {
  /** Whom the user blocked */
  myBlackList?: { id: number }[]
  /** Who blocked the user */
  friendBlackList?: { id: number }[]
}

export const getBlackList = () => ajax<BlackLists>({ url: '/friend/getBlackList', needToken: true, quiet: true })

/** The user behind a typed account */
export const getUserId = (account: string) => ajax<number>({ url: `/user/id/${encodeURIComponent(account)}` })
