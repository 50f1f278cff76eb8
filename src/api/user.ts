import type { CurrentUser, KvtUser, KvtVipUser } from '@/store/cache'
import { ajax } from './client'

/** The signed-in user's own record */
export const getUserInfo = () => ajax<CurrentUser>({ url: '/user/getUserInfo', needToken: true })

/** The sister-platform account that the user has bound; without a `kvtUsername` there is none. */
export const kvtUser = () => ajax<KvtUser>({ url: '/kvt/kvtUser', needToken: true, quiet: true })

export function getVipUserInfo(kvtUsername: string) {
  return ajax<{ data: KvtVipUser }>({ url: '/kvt/getVipUserInfo', method: 'POST', data: { kvtUsername }, isJson: true, needToken: true, quiet: true })
}

export function getUserVipByUid(uid: number) {
  return ajax<{ flag: boolean }>({ url: '/qvplUser/getUserVipByUid', params: { uid }, needToken: true, quiet: true })
}
