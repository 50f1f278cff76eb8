import type { Id } from '@/common/ids'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'

export interface CurrentUser {
  id: number
  name: string
  telephone: string
  motto?: string
  /** 0 female, 1 male */
  gender?: number
  verify?: number
  phoneAdd?: number
  groupAdd?: number
  [field: string]: unknown
}

export type AccountEntry = CurrentUser & { token: string }

export interface KvtUser {
  kvtUsername: string
  [field: string]: unknown
}

export interface KvtVipUser {
  autoDays: number
  [field: string]: unknown
}

/** What the shell keeps between two runs, by key. Pages add keys of their own with `declare module`. */
export interface Stored {
  user: CurrentUser
  accessToken: string
  tokenExpTime: number
  userAll: AccountEntry[]
  kvt_user: KvtUser
  kvt_vip_user: KvtVipUser
  kvt_token: string
  xz_token: string
  qv_vip: { flag: boolean }
  clientid: string
  deviceid: string
  teenagers: boolean
  user_skin: string
  page_font_size: string
  title_font_size: string
  content_font_size: string
  appshowing: boolean
  liveId: Id
  liveimgUrl: string
  isBlackTipShow: boolean
  userShopInfo: Record<string, unknown>
  /** Lists of one user carry that user's id, so that the next one never reads them. */
  blacklist: Owned<number[]>
  blacklistedList: Owned<number[]>
  userRegister: Owned<Record<string, unknown>>
  [avatarVersion: `avatar_${Id}` | `group_${Id}`]: number
  [filled: `${Id}_FILLED`]: boolean
}

export interface Owned<T> {
  owner: number
  value: T
}

export type StoredKey = keyof Stored

export function getItem<K extends StoredKey>(key: K): Stored[K] | undefined {
  return getStorage<Stored[K]>(key)
}

export function setItem<K extends StoredKey>(key: K, value: Stored[K]): void {
  try {
    setStorage(key, value)
    if (key === 'accessToken')
      setStorage('tokenExpTime', Date.now())
  }
  catch (error) {
    console.error('storage', key, error)
  }
}

export function removeItem(key: StoredKey): void {
  removeStorage(key)
}

type OwnedKey = 'blacklist' | 'blacklistedList' | 'userRegister'

/** What is stored under the key for this user; nothing when it belongs to another. */
export function getOwned<K extends OwnedKey>(key: K, owner: number): Stored[K]['value'] | undefined {
  const stored = getItem(key)
  return stored?.owner === owner ? stored.value : undefined
}

export function setOwned<K extends OwnedKey>(key: K, owner: number, value: Stored[K]['value']): void {
  setItem(key, { owner, value } as Stored[K])
}
