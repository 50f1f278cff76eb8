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

/** The id of the skin that the user chose; empty for none */
export const getUserTheme = () => ajax<string>({ url: '/user/getUserTheme', needToken: true, quiet: true })
export const setUserTheme = (theme: string) => ajax({ url: '/user/setUserTheme', method: 'POST', data: { theme }, isJson: true, needToken: true })

/** What mini-programs are told about the user */
export const getUserInfoRegister = () => ajax<Record<string, unknown>>({ url: '/user/getUserInfoRegister', method: 'POST', isJson: true, needToken: true, quiet: true })
