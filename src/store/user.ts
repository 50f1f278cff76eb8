import type { CurrentUser } from '@/wire/user'
import { defineStore } from 'pinia'
import { getItem, removeItem, setItem } from './cache'

/** Whether a call, meeting or live seat uses the device. true also while ringing; 2: connected one-to-one call */
export type CallState = false | true | 2

export const NO_CALL = -1

export const useUser = defineStore('user', {
  state: () => ({
    token: getItem('accessToken') ?? '',
    user: getItem('user'),
    /** The chat list, loaded from the database */
    replyList: [] as unknown[],
    applyFriend: [] as unknown[],
    microServerList: [] as unknown[],
    /** The signed-in user's remarks for contacts, by user id */
    aliasMap: {} as Record<string, string>,
    /** The contacts' current names, by user id */
    names: {} as Record<string, string>,
    /** The members' nicknames in the open group, by user id */
    memberAlias: {} as Record<string, string>,
    /** The query of the top page, which identifies the open chat */
    routePath: {} as Record<string, string>,
    onLine: false as CallState,
    callId: NO_CALL as number | string,
    specia: {} as { type?: 'voice' | 'video', id?: number, show?: boolean },
    /** The time of the last `SET_ROUND` call or store reset. Nothing in the app uses this time. */
    roundNum: Date.now(),
    /** Whether the account is being switched, during which the welcome page appears only briefly */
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
