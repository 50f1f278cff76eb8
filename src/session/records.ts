import type { CurrentUser, KvtUser, KvtVipUser } from '@/wire/user'
import { generateKvt } from '@/api/login'
import { getUserInfo, getUserInfoRegister, getUserVipByUid, getVipUserInfo, kvtUser } from '@/api/user'
import { newest } from '@/common/flow/newest'
import { readDevice } from '@/platform/device'
import { getItem, setItem, setOwned } from '@/store/cache'
import { useRoot } from '@/store/root'
import { setUserAlls } from '@/store/token'
import { useUser } from '@/store/user'

/**
 * What is known of the signed-in account beside its contacts. Each is kept for the next start and in the store;
 * a fetch that fails rejects and leaves both as they were.
 */

function keepOwnRecord(user: CurrentUser): void {
  useUser().SET_USER(user)
  setUserAlls(user)
}

const ownRecords = newest(keepOwnRecord)

export async function get_userInfo(quiet = true): Promise<CurrentUser> {
  const asked = getUserInfo(quiet).then(({ data }) => data)
  await ownRecords.from(asked)
  return asked
}

/** Takes over what the user has changed and the server has taken. */
export function changeOwnRecord(changed: Partial<CurrentUser>): void {
  keepOwnRecord({ ...useUser().user!, ...changed })
  if (ownRecords.outdate())
    get_userInfo().catch(error => console.debug('own record', error))
}

/** The bound Quorvel account. One that is known is asked for again only by force. */
export async function get_kvt_user(force = false): Promise<KvtUser> {
  const known = getItem('kvt_user')
  if (known?.kvtUsername && !force)
    return known
  const { data = { kvtUsername: '' } } = await kvtUser()
  setItem('kvt_user', data)
  useRoot().kvt_user = data
  return data
}

const memberships = newest((data: KvtVipUser) => {
  setItem('kvt_vip_user', data)
  useRoot().kvt_vip_user = data
})

/** Days and points of the Quorvel membership; nothing without a bound account. */
export async function get_vip_user(): Promise<KvtVipUser | undefined> {
  const username = getItem('kvt_user')?.kvtUsername
  if (!username)
    return undefined
  const asked = getVipUserInfo(username).then(({ data }) => data.data)
  await memberships.from(asked)
  return asked
}

/** This device's token for the services of Quorvel; nothing without a bound account. */
export async function get_generateKvt(): Promise<string | undefined> {
  if (!getItem('kvt_user')?.kvtUsername)
    return undefined
  const { data } = await generateKvt(await readDevice())
  const token = data.tokenHead + data.token
  setItem('kvt_token', token)
  return token
}

/** What mini-programs are told of who opens them */
export async function keepRegister(): Promise<void> {
  const { user } = useUser()
  if (user)
    setOwned('userRegister', user.id, (await getUserInfoRegister()).data)
}

/** The Daresk membership */
export async function get_qv_vip_user(): Promise<{ flag: boolean } | undefined> {
  const { user } = useUser()
  if (!user)
    return undefined
  const { data } = await getUserVipByUid(user.id)
  setItem('qv_vip', data)
  useRoot().qv_vip = data
  return data
}
