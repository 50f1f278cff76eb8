import type { CurrentUser } from '@/wire/user'
import { isUnanswered } from '@/api/client'
import { uploadFile } from '@/api/file'
import { toggleTo } from '@/api/toggleTo'
import { editGender, editMotto, editName, setFriendVerify, setGroupAdd, setPhoneAdd } from '@/api/user'
import { createQueue } from '@/common/flow/createQueue'
import { siteinfo } from '@/config/siteinfo'
import { emitAppEvent } from '@/frame/appEvents'
import { get_userInfo, updateOwnRecord } from '@/session/records'
import { reloadAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'

/** Saves a change to the user's profile, on the server first, then on this device. */

async function save(changed: Partial<CurrentUser>, saving: Promise<unknown>): Promise<void> {
  try {
    await saving
  }
  catch (error) {
    // Without a response the change may have been saved all the same: reloads the profile.
    if (isUnanswered(error))
      get_userInfo().catch(error => console.debug('own record', error))
    throw error
  }
  updateOwnRecord(changed)
}
export const saveName = (name: string) => save({ name }, editName(name))
export const saveMotto = (motto: string) => save({ motto }, editMotto(motto))
export const saveGender = (gender: number) => save({ gender }, editGender(gender))

export async function saveAvatar(picture: Blob): Promise<void> {
  const { id } = useUser().user!
  await uploadFile(siteinfo.userIconBucket, picture, String(id))
  reloadAvatar(id)
  emitAppEvent('avatarChanged', id)
}

/** Ways in which others can add the user as a friend; the value 1 disables one. */
const TOGGLE_WAY = { verify: setFriendVerify, phoneAdd: setPhoneAdd, groupAdd: setGroupAdd }
export type FriendRequestWay = keyof typeof TOGGLE_WAY

/** Queues requests, so that an older response can't overwrite a later change. */
const enqueue = createQueue()
export const reloadOwnProfile = () => enqueue(get_userInfo)

/**
 * Allows or forbids a way of adding the user as a friend. The server can only toggle it, and another device may have
 * done so: checks the current state first.
 */
export const setFriendRequestWayAllowed = (way: FriendRequestWay, open: boolean) => enqueue(async () => {
  const isWanted = (record: CurrentUser) => (record[way] !== 1) === open
  const current = await get_userInfo(false)
  if (isWanted(current))
    return
  await toggleTo(`way ${way}`, {
    async toggle() {
      await TOGGLE_WAY[way]()
      return get_userInfo().catch(() => {
        const changed = { [way]: open ? 0 : 1 }
        updateOwnRecord(changed)
        return { ...current, ...changed }
      })
    },
    fetchState: () => get_userInfo(false),
    isReached: isWanted,
  })
})
