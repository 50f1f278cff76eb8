import type { Id } from '@/common/ids'
import type { RelationCount } from '@/wire/dynamics'
import type { CurrentUser, KvtUser, KvtVipUser, MiniProgramUser, QvVip } from '@/wire/user'
import { getStorage, removeStorage, setStorage, storedKeys } from '@/platform/storage'

export type AccountEntry = CurrentUser & { token: string }

/** All values in the key-value storage. Other modules add their keys with `declare module`. */
export interface StoredValues {
  user: CurrentUser
  accessToken: string
  tokenExpTime: number
  userAll: AccountEntry[]
  /** Tokens of offline sign-outs that the server must still invalidate */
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
  /** Lists with their owner's id, so that the next user never reads them */
  blacklist: Owned<number[]>
  blacklistedList: Owned<number[]>
  userRegister: Owned<MiniProgramUser>
  [avatarVersion: `avatar_${Id}` | `group_${Id}`]: number
  [filled: `${Id}_FILLED`]: boolean
  /** The numbers of followed users and followers at the last count */
  [relations: `${Id}_RELATIONS`]: RelationCount
}

export interface Owned<T> {
  owner: number
  value: T
}

export type StoredKey = keyof StoredValues

export function getItem<K extends StoredKey>(key: K): StoredValues[K] | undefined {
  return getStorage<StoredValues[K]>(key)
}

export function setItem<K extends StoredKey>(key: K, value: StoredValues[K]): void {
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

const DEVICE_KEYS = new Set(['answeredAddresses', 'parts', 'userAll', 'openTokens', 'page_font_size', 'title_font_size', 'content_font_size', 'appshowing', 'noticesAsked'])
/** Avatar versions, which are the same for all users, and keys with a user's id, which are kept until that user returns */
const SHARED_OR_OWNED = /^(?:avatar|group)_|^\d+_/

/** Removes the stored values of the user who signs out: everything not listed above. */
export function removeSessionItems(): void {
  for (const key of storedKeys()) {
    if (!DEVICE_KEYS.has(key) && !SHARED_OR_OWNED.test(key))
      removeStorage(key)
  }
}

/** Removes all values stored under a user's id. */
export function removeItemsOfAccount(id: number): void {
  storedKeys().filter(key => key.startsWith(`${id}_`)).forEach(removeStorage)
}

type OwnedKey = 'blacklist' | 'blacklistedList' | 'userRegister'

/** Returns the stored value if it belongs to this user. */
export function getItemOwnedBy<K extends OwnedKey>(key: K, owner: number): StoredValues[K]['value'] | undefined {
  const stored = getItem(key)
  return stored?.owner === owner ? stored.value : undefined
}

export function setItemOwnedBy<K extends OwnedKey>(key: K, owner: number, value: StoredValues[K]['value']): void {
  setItem(key, { owner, value } as StoredValues[K])
}
