import type { CurrentUser, KvtUser, KvtVipUser } from '@/wire/user'
import { generateKvt } from '@/api/login'
import { getUserInfo, getUserInfoRegister, getUserVipByUid, getVipUserInfo, kvtUser } from '@/api/user'
import { createLatestResponseHandler } from '@/common/flow/createLatestResponseHandler'
import { getDeviceInfo } from '@/platform/device'
import { getItem, setItem, setItemWithOwner } from '@/store/cache'
import { useRoot } from '@/store/root'
import { setUserAlls } from '@/store/token'
import { useUser } from '@/store/user'

/**
 * The signed-in user's profile, linked account on the sister platform, and memberships. Fetched data is put into the
 * store and saved for the next start. A failed fetch rejects and changes nothing.
 */

function saveOwnProfile(user: CurrentUser): void {
  useUser().SET_USER(user)
  setUserAlls(user)
}

const profileRequests = createLatestResponseHandler(saveOwnProfile)

export async function get_userInfo(quiet = true): Promise<CurrentUser> {
  const request = getUserInfo(quiet).then(({ data }) => data)
  await profileRequests.track(request)
  return request
}

/** Changes the profile stored on this device after the server has accepted the change. */
export function storeOwnProfileChange(changed: Partial<CurrentUser>): void {
  saveOwnProfile({ ...useUser().user!, ...changed })
  if (profileRequests.invalidate())
    get_userInfo().catch(error => console.debug('own record', error))
}

/**
 * Returns the linked account on the sister platform; `kvtUsername` is empty if there is none. An account saved on this
 * device is fetched again only with `force`.
 */
export async function get_kvt_user(force = false): Promise<KvtUser> {
  const savedAccount = getItem('kvt_user')
  if (savedAccount?.kvtUsername && !force)
    return savedAccount
  const { data = { kvtUsername: '' } } = await kvtUser()
  setItem('kvt_user', data)
  useRoot().kvt_user = data
  return data
}

const memberships = createLatestResponseHandler((data: KvtVipUser) => {
  setItem('kvt_vip_user', data)
  useRoot().kvt_vip_user = data
})

/**
 * Fetches how many days the user's membership on the sister platform still lasts, and the user's points there. Returns
 * undefined without a linked account.
 */
export async function get_vip_user(): Promise<KvtVipUser | undefined> {
  const username = getItem('kvt_user')?.kvtUsername
  if (!username)
    return undefined
  const request = getVipUserInfo(username).then(({ data }) => data.data)
  await memberships.track(request)
  return request
}

/** Fetches and saves this device's token for the sister platform. Returns undefined without a linked account there. */
export async function get_generateKvt(): Promise<string | undefined> {
  if (!getItem('kvt_user')?.kvtUsername)
    return undefined
  const { data } = await generateKvt(await getDeviceInfo())
  const token = data.tokenHead + data.token
  setItem('kvt_token', token)
  return token
}

/** Fetches the user data that mini-programs receive, and saves it on this device. */
export async function refreshMiniProgramUser(): Promise<void> {
  const { user } = useUser()
  if (user)
    setItemWithOwner('userRegister', user.id, (await getUserInfoRegister()).data)
}

/** Fetches and saves whether the user is a paying member of the partner platform, which is `flag` in the result. */
export async function get_qv_vip_user(): Promise<{ flag: boolean } | undefined> {
  const { user } = useUser()
  if (!user)
    return undefined
  const { data } = await getUserVipByUid(user.id)
  setItem('qv_vip', data)
  useRoot().qv_vip = data
  return data
}
