import type { CurrentUser } from '@/wire/user'
import { isNoResponseError } from '@/api/client'
import { uploadFile } from '@/api/file'
import { toggleWithSafeRetry } from '@/api/toggleWithSafeRetry'
import { editGender, editMotto, editName, setFriendVerify, setGroupAdd, setPhoneAdd } from '@/api/user'
import { createQueue } from '@/common/flow/createQueue'
import { siteinfo } from '@/config/siteinfo'
import { emitAppEvent } from '@/frame/appEvents'
import { get_userInfo, storeOwnProfileChange } from '@/session/records'
import { reloadAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'

/** Applies a change of the user's profile on this device once the server has saved it. */
async function saveProfileChange(changed: Partial<CurrentUser>, saving: Promise<unknown>): Promise<void> {
  try {
    await saving
  }
  catch (error) {
    // If no response came, the server may have saved the change all the same: reloads the profile.
    if (isNoResponseError(error))
      get_userInfo().catch(error => console.debug('own record', error))
    throw error
  }
  storeOwnProfileChange(changed)
}

export const saveName = (name: string) => saveProfileChange({ name }, editName(name))
export const saveMotto = (motto: string) => saveProfileChange({ motto }, editMotto(motto))
export const saveGender = (gender: number) => saveProfileChange({ gender }, editGender(gender))

export async function saveAvatar(picture: Blob): Promise<void> {
  const { id } = useUser().user!
  await uploadFile(siteinfo.userIconBucket, picture, String(id))
  reloadAvatar(id)
  emitAppEvent('avatarChanged', id)
}

/**
 * The requests that toggle the settings for friend requests: whether the user must approve them (`verify`), and whether
 * they may come by phone number or from a group. In the profile, 1 means that a setting is off.
 */
const TOGGLE_WAY = { verify: setFriendVerify, phoneAdd: setPhoneAdd, groupAdd: setGroupAdd }
export type FriendRequestWay = keyof typeof TOGGLE_WAY

/** Loads and changes the profile one after the other, so that an older response can't overwrite a later change. */
const enqueue = createQueue()
export const reloadOwnProfile = () => enqueue(get_userInfo)

/**
 * Turns a setting for friend requests on or off. The server can only toggle it, and another device may have done so
 * already: checks the current state first.
 */
export const setFriendRequestWayAllowed = (way: FriendRequestWay, isAllowed: boolean) => enqueue(async () => {
  const isWanted = (record: CurrentUser) => (record[way] !== 1) === isAllowed
  const current = await get_userInfo(false)
  if (isWanted(current))
    return
  await toggleWithSafeRetry(`way ${way}`, {
    async toggle() {
      await TOGGLE_WAY[way]()
      return get_userInfo().catch(() => {
        const changed = { [way]: isAllowed ? 0 : 1 }
        storeOwnProfileChange(changed)
        return { ...current, ...changed }
      })
    },
    fetchState: () => get_userInfo(false),
    isReached: isWanted,
  })
})
