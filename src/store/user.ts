import type { CurrentUser } from '@/wire/user'
import { defineStore } from 'pinia'
import { getItem, removeItem, setItem } from './cache'

/** false: idle; true: from an invitation on; 2: a one-to-one call is connected. */
export type CallState = false | true | 2

export const NO_CALL = -1

export const useUser = defineStore('user', {
  state: () => ({
    token: getItem('accessToken') ?? '',
    user: getItem('user'),
    /** The conversation list, as the local database gives it. */
    replyList: [] as unknown[],
    applyFriend: [] as unknown[],
    microServerList: [] as unknown[],
    /** Remarks that the user gave to contacts, by user id. */
    aliasMap: {} as Record<string, string>,
    /** What the people whom the user knows call themselves today, by user id */
    names: {} as Record<string, string>,
    /** Names of the members of the open group, by user id. */
    memberAlias: {} as Record<string, string>,
    /** Query of the page on top; names the chat that is open. */
    routePath: {} as Record<string, string>,
    onLine: false as CallState,
    callId: NO_CALL as number | string,
    specia: {} as { type?: 'voice' | 'video', id?: number, show?: boolean },
    /** Changes with the user's own avatar, so that it is fetched again. */
    roundNum: Date.now(),
    /** An account switch is under way: the welcome page is only a step of it. */
    isChangeAccount: false,
    videoLoading: false as false | string,
  }),
  actions: {
    SET_TOKEN(token: string) {
      if (token)
        setItem('accessToken', token)
      else
        removeItem('accessToken')
      this.token = token
    },
    SET_USER(user: CurrentUser | undefined) {
      if (user)
        setItem('user', user)
      else
        removeItem('user')
      this.user = user
    },
    SET_ROUND() {
      this.roundNum = Date.now()
    },
  },
})
