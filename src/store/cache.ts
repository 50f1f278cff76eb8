import type { Id } from '@/common/ids'
import type { RelationCount } from '@/wire/dynamics'
import type { CurrentUser, KvtUser, KvtVipUser, MiniProgramUser, QvVip } from '@/wire/user'
import { getStoredValue, listStoredKeys, removeStoredValue, setStoredValue } from '@/platform/storage'

export type AccountEntry = CurrentUser & { token: string }

/** The keys and types of all values in the key-value storage. Other modules add their own with `declare module`. */
export interface StoredValues {
  user: CurrentUser
  accessToken: string
  tokenExpTime: number
  userAll: AccountEntry[]
  /** Tokens of users who signed out while offline; the server must still invalidate them. */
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
  /** Values stored with the id of the user they belong to, so that the next user of the device never reads them */
  blacklist: Owned<number[]>
  blacklistedList: Owned<number[]>
  userRegister: Owned<MiniProgramUser>
  [avatarVersion: `avatar_${Id}` | `group_${Id}`]: number
  [filled: `${Id}_FILLED`]: boolean
  /** How many users this user follows and is followed by, as last fetched; available offline */
  [relations: `${Id}_RELATIONS`]: RelationCount
}

export interface Owned<T> {
  owner: number
  value: T
}

export type StoredKey = keyof StoredValues

export function getItem<K extends StoredKey>(key: K): StoredValues[K] | undefined {
  return getStoredValue<StoredValues[K]>(key)
}

export function setItem<K extends StoredKey>(key: K, value: StoredValues[K]): void {
  try {
    setStoredValue(key, value)
    if (key === 'accessToken')
      setStoredValue('tokenExpTime', Date.now())
  }
  catch (error) {
    console.error('storage', key, error)
  }
}

export function removeItem(key: StoredKey): void {
  removeStoredValue(key)
}

const DEVICE_KEYS = new Set(['answeredAddresses', 'parts', 'userAll', 'openTokens', 'page_font_size', 'title_font_size', 'content_font_size', 'appshowing', 'noticesAsked'])
/** Values that stay on signing out: avatar versions, which all users share, and keys that start with a user's id */
const SHARED_OR_OWNED = /^(?:avatar|group)_|^\d+_/

/** Removes the values of the user who signs out, but not the device's and those stored under a user's id. */
export function removeSessionItems(): void {
  for (const key of listStoredKeys()) {
    if (!DEVICE_KEYS.has(key) && !SHARED_OR_OWNED.test(key))
      removeStoredValue(key)
  }
}

/** Removes all values whose keys start with this user's id. */
export function removeItemsOfDeletedAccount(id: number): void {
  listStoredKeys().filter(key => key.startsWith(`${id}_`)).forEach(removeStoredValue)
}

type OwnedKey = 'blacklist' | 'blacklistedList' | 'userRegister'

/** Returns the stored value, or undefined if it belongs to another user. */
export function getItemOwnedBy<K extends OwnedKey>(key: K, owner: number): StoredValues[K]['value'] | undefined {
  const stored = getItem(key)
  return stored?.owner === owner ? stored.value : undefined
}

export function setItemWithOwner<K extends OwnedKey>(key: K, owner: number, value: StoredValues[K]['value']): void {
  setItem(key, { owner, value } as StoredValues[K])
}
