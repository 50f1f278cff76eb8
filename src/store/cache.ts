import type { Id } from '@/common/ids'
import type { RelationCount } from '@/wire/dynamics'
import type { CurrentUser, KvtUser, KvtVipUser, QvVip, RegisteredUser } from '@/wire/user'
import { getStorage, removeStorage, setStorage, storedKeys } from '@/platform/storage'

export type AccountEntry = CurrentUser & { token: string }

/** What the shell keeps between two runs, by key. Pages add keys of their own with `declare module`. */
export interface Stored {
  user: CurrentUser
  accessToken: string
  tokenExpTime: number
  userAll: AccountEntry[]
  /** Of sign-outs that the server doesn't know of yet */
  openTokens: string[]
  kvt_user: KvtUser
  kvt_vip_user: KvtVipUser
  kvt_token: string
  xz_token: string
  qv_vip: QvVip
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
  userRegister: Owned<RegisteredUser>
  [avatarVersion: `avatar_${Id}` | `group_${Id}`]: number
  [filled: `${Id}_FILLED`]: boolean
  /** Whom the user follows and who follows him, as last counted */
  [relations: `${Id}_RELATIONS`]: RelationCount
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

const OF_THE_DEVICE = new Set(['answeredAddresses', 'parts', 'userAll', 'openTokens', 'page_font_size', 'title_font_size', 'content_font_size', 'appshowing', 'noticesAsked'])
/** Versions of pictures, which are the same for everybody, and what carries its user's id and waits for his return. */
const OF_NOBODY_ELSE = /^(?:avatar|group)_|^\d+_/

/** Removes what the user who signs out leaves behind. Whatever isn't known to belong to the device is his. */
export function removeItemsOfUser(): void {
  for (const key of storedKeys()) {
    if (!OF_THE_DEVICE.has(key) && !OF_NOBODY_ELSE.test(key))
      removeStorage(key)
  }
}

/** Removes also what waits for a user's return. */
export function removeItemsOf(id: number): void {
  storedKeys().filter(key => key.startsWith(`${id}_`)).forEach(removeStorage)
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
