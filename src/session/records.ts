import type { CurrentUser, KvtUser, KvtVipUser } from '@/wire/user'
import { generateKvt } from '@/api/login'
import { getUserInfo, getUserInfoRegister, getUserVipByUid, getVipUserInfo, kvtUser } from '@/api/user'
import { applyLatestOnly } from '@/common/flow/latestOnly'
import { readDevice } from '@/platform/device'
import { getItem, setItem, setItemOwnedBy } from '@/store/cache'
import { useRoot } from '@/store/root'
import { setUserAlls } from '@/store/token'
import { useUser } from '@/store/user'

/**
 * Data of the signed-in account besides its contacts, saved for the next start and in the store. A failed fetch rejects
 * and changes nothing.
 */

function saveOwnRecord(user: CurrentUser): void {
  useUser().SET_USER(user)
  setUserAlls(user)
}

const ownRecords = applyLatestOnly(saveOwnRecord)

export async function get_userInfo(quiet = true): Promise<CurrentUser> {
  const request = getUserInfo(quiet).then(({ data }) => data)
  await ownRecords.track(request)
  return request
}

/** Applies a profile change that the server has accepted. */
export function updateOwnRecord(changed: Partial<CurrentUser>): void {
  saveOwnRecord({ ...useUser().user!, ...changed })
  if (ownRecords.invalidate())
    get_userInfo().catch(error => console.debug('own record', error))
}

/** Returns the linked Quorvel account. A saved one is fetched again only with `force`. */
export async function get_kvt_user(force = false): Promise<KvtUser> {
  const savedAccount = getItem('kvt_user')
  if (savedAccount?.kvtUsername && !force)
    return savedAccount
  const { data = { kvtUsername: '' } } = await kvtUser()
  setItem('kvt_user', data)
  useRoot().kvt_user = data
  return data
}

const memberships = applyLatestOnly((data: KvtVipUser) => {
  setItem('kvt_vip_user', data)
  useRoot().kvt_vip_user = data
})

/** The days and points of the Quorvel membership; undefined without a linked account */
export async function get_vip_user(): Promise<KvtVipUser | undefined> {
  const username = getItem('kvt_user')?.kvtUsername
  if (!username)
    return undefined
  const request = getVipUserInfo(username).then(({ data }) => data.data)
  await memberships.track(request)
  return request
}

/** Fetches this device's token for Quorvel services; undefined without a linked account. */
export async function get_generateKvt(): Promise<string | undefined> {
  if (!getItem('kvt_user')?.kvtUsername)
    return undefined
  const { data } = await generateKvt(await readDevice())
  const token = data.tokenHead + data.token
  setItem('kvt_token', token)
  return token
}

/** Saves the user data that mini-programs receive. */
export async function saveMiniProgramUser(): Promise<void> {
  const { user } = useUser()
  if (user)
    setItemOwnedBy('userRegister', user.id, (await getUserInfoRegister()).data)
}

/** Whether the user is a Daresk member */
export async function get_qv_vip_user(): Promise<{ flag: boolean } | undefined> {
  const { user } = useUser()
  if (!user)
    return undefined
  const { data } = await getUserVipByUid(user.id)
  setItem('qv_vip', data)
  useRoot().qv_vip = data
  return data
}
