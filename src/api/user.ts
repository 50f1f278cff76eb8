import type { Id } from '@/common/ids'
import type { Schema } from '@/common/schema'
import type { KvtUser, KvtVipUser } from '@/wire/user'
import { anyRecord, flag, list, record, text } from '@/common/schema'
import { useUser } from '@/store/user'
import { taskProgress as progress, signInfo } from '@/wire/advertisement'
import { currentUser, easyUser, friendApplicationPage, miniProgramUser, qvVip, userProfile } from '@/wire/user'
import { ajax } from './client'
import { hashPassword } from './hashPassword'

/** The signed-in user's own record */
export const getUserInfo = (quiet = true) => ajax({ reads: currentUser, url: '/user/getUserInfo', needToken: true, quiet })

const editProfile = (url: string, params: Record<string, unknown>) => ajax({ url, method: 'PATCH', params, needToken: true })
export const editName = (name: string) => editProfile('/user/name', { name })
export const editMotto = (motto: string) => editProfile('/user/motto', { motto })
/** 0 female, 1 male */
export const editGender = (gender: number) => editProfile('/user/gender', { gender })

/** These endpoints toggle a setting. Its new value is in the user's own record. */
const createToggleRequest = (url: string) => () => ajax({ url, needToken: true, callerRetries: true })
export const setFriendVerify = createToggleRequest('/friend/setFriendVerify')
export const setPhoneAdd = createToggleRequest('/friend/setPhoneAdd')
export const setGroupAdd = createToggleRequest('/friend/setGroupAdd')

/** The linked sister-platform account; without one, `kvtUsername` is missing. */
export const kvtUser = () => ajax({ reads: anyRecord as Schema<KvtUser>, url: '/kvt/kvtUser', needToken: true, quiet: true, mayBeEmpty: true })

export function getVipUserInfo(kvtUsername: string) {
  return ajax({ reads: record({ data: anyRecord as Schema<KvtVipUser> }), url: '/kvt/getVipUserInfo', method: 'POST', data: { kvtUsername }, isJson: true, needToken: true, quiet: true })
}

export function getUserVipByUid(uid: number) {
  return ajax({ reads: qvVip, url: '/qvplUser/getUserVipByUid', params: { uid }, needToken: true, quiet: true })
}

/** The id of the user's skin; empty if none is selected */
export const getUserTheme = () => ajax({ reads: text, url: '/user/getUserTheme', needToken: true, quiet: true, mayBeEmpty: true })
export const setUserTheme = (theme: string) => ajax({ url: '/user/setUserTheme', method: 'POST', data: { theme }, isJson: true, needToken: true })

export const getUserInfoRegister = () => ajax({ reads: miniProgramUser, url: '/user/getUserInfoRegister', method: 'POST', isJson: true, needToken: true, quiet: true })

export const userNewUserInfo = (fid: Id, quiet = false) => ajax({ reads: userProfile, url: '/user/newUserInfo', params: { fid }, needToken: true, quiet })

/** Fetches the names of several users at once. */
export const getNames = (ids: Id[]) => ajax({ reads: list(easyUser), url: '/user/name', params: { ids: JSON.stringify(ids) }, needToken: true })
/** Whether a user works in customer service */
export const isUserCustomer = (uid: Id) => ajax({ reads: flag, url: '/userStranger/isUserCustomer', params: { uid }, needToken: true })
/** Reports a user with a text. */
export const reportUser = (fid: Id, content: string) => ajax({ url: '/feedback', method: 'POST', data: { fid, content }, isJson: true, needToken: true, makes: 'report' })

/** Changes the user's password. Passwords are sent in the body, because URLs may be logged. */
export async function editPass(oldPassword: string, newPassword: string): Promise<void> {
  const { telephone } = useUser().user!
  const [before, after] = [await hashPassword(oldPassword, telephone), await hashPassword(newPassword, telephone)]
  const isDone = () => ajax({ url: '/user/pwdVerify', method: 'POST', data: { password: after }, needToken: true, quiet: true }).then(() => true)
  await ajax({ url: '/user/password', method: 'PATCH', data: { oldPassword: before, newPassword: after }, needToken: true, isDone })
}

/** Rejects unless it is the signed-in user's password. */
export async function pwdVerify(password: string): Promise<void> {
  const { telephone } = useUser().user!
  await ajax({ url: '/user/pwdVerify', method: 'POST', data: { password: await hashPassword(password, telephone) }, needToken: true })
}

/** The user's progress with today's tasks on this device */
export const taskProgress = (deviceId: string) => ajax({ url: '/kvt/taskProgress', params: { deviceId }, reads: progress, needToken: true })
/** Rejects if the answer to the security question is wrong. */
export const verifyAnswer = (answer: string) => ajax({ url: '/kvt/verifyAnswer', params: { answer }, needToken: true })

/** Sends the result of the captcha. */
export const aliVerifyCaptcha = (captchaVerifyParam: string) =>
  ajax({ url: '/kvt/aliVerifyCaptcha', method: 'POST', data: { captchaVerifyParam }, isJson: true, needToken: true })

/** The user's consecutive check-in days */
export const userSignInfo = () => ajax({ url: '/userSign/userSignInfo', reads: signInfo, needToken: true, quiet: true })

const isAccountLinked = async () => !!(await kvtUser()).data?.kvtUsername
/** Links the Quorvel account with this name and password. */
export async function kvtBind(kvtUsername: string, password: string): Promise<void> {
  await ajax({ url: '/kvt/bind', method: 'POST', data: { kvtUsername, password: await hashPassword(password, kvtUsername) }, isJson: true, needToken: true, isDone: isAccountLinked })
}

/** Links the Quorvel account of the user's own telephone number. */
export async function telephoneBind(area_code: string, telephone: string, code: string): Promise<void> {
  await ajax({ url: '/kvt/telephoneBind', method: 'POST', data: { area_code, telephone, password: '', code }, isJson: true, needToken: true, isDone: isAccountLinked })
}

/** Friend requests, newest first; `currentPage` starts at 1. */
export const newFriendLlist = (query: { currentPage: number, lng: number, lat: number }) =>
  ajax({ reads: friendApplicationPage, url: '/newFriend/list', params: { ...query }, needToken: true })
