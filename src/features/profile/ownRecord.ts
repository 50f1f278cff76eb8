import type { CurrentUser } from '@/wire/user'
import { isUnanswered } from '@/api/client'
import { uploadFile } from '@/api/file'
import { turnTo } from '@/api/turnTo'
import { editGender, editMotto, editName, setFriendVerify, setGroupAdd, setPhoneAdd } from '@/api/user'
import { turns } from '@/common/flow/turns'
import { siteinfo } from '@/config/siteinfo'
import { raise } from '@/frame/news'
import { changeOwnRecord, get_userInfo } from '@/session/records'
import { renewAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'

/** What the user says of himself: at the server first, then in the record that this device keeps. */

async function save(changed: Partial<CurrentUser>, saving: Promise<unknown>): Promise<void> {
  try {
    await saving
  }
  catch (error) {
    // The server may have saved it all the same.
    if (isUnanswered(error))
      get_userInfo().catch(error => console.debug('own record', error))
    throw error
  }
  changeOwnRecord(changed)
}
export const saveName = (name: string) => save({ name }, editName(name))
export const saveMotto = (motto: string) => save({ motto }, editMotto(motto))
export const saveGender = (gender: number) => save({ gender }, editGender(gender))

export async function saveAvatar(picture: Blob): Promise<void> {
  const { id } = useUser().user!
  await uploadFile(siteinfo.userIconBucket, picture, String(id))
  renewAvatar(id)
  raise('newFace', id)
}

/** Ways to become a friend of the user; in the record 1 closes one. */
const WAYS = { verify: setFriendVerify, phoneAdd: setPhoneAdd, groupAdd: setGroupAdd }
export type Way = keyof typeof WAYS

/** An answer from before a change never comes after it. */
const inTurn = turns()
export const renewOwnRecord = () => inTurn(get_userInfo)

/** The server only turns a setting around, and another device may have done so already. */
export const openWay = (way: Way, open: boolean) => inTurn(async () => {
  const isWanted = (record: CurrentUser) => (record[way] !== 1) === open
  const known = await get_userInfo(false)
  if (isWanted(known))
    return
  await turnTo(`way ${way}`, {
    async turn() {
      await WAYS[way]()
      return get_userInfo().catch(() => {
        const changed = { [way]: open ? 0 : 1 }
        changeOwnRecord(changed)
        return { ...known, ...changed }
      })
    },
    look: () => get_userInfo(false),
    isWanted,
  })
})
