import type { Id } from '@/common/ids'
import type { Reader } from '@/common/read'
import type { KvtUser, KvtVipUser } from '@/wire/user'
import { anyRecord, flag, list, record, text } from '@/common/read'
import { useUser } from '@/store/user'
import { taskProgress as progress, signInfo } from '@/wire/advertisement'
import { currentUser, easyUser, friendApplicationPage, qvVip, registeredUser, userProfile } from '@/wire/user'
import { ajax } from './client'
import { transformOf } from './password'

/** The signed-in user's own record */
export const getUserInfo = (quiet = true) => ajax({ reads: currentUser, url: '/user/getUserInfo', needToken: true, quiet })

const edit = (url: string, params: Record<string, unknown>) => ajax({ url, method: 'PATCH', params, needToken: true })
export const editName = (name: string) => edit('/user/name', { name })
export const editMotto = (motto: string) => edit('/user/motto', { motto })
/** 0 female, 1 male */
export const editGender = (gender: number) => edit('/user/gender', { gender })

/** Each turns one setting around; what it is then, the own record tells. */
const turn = (url: string) => () => ajax({ url, needToken: true, patient: true })
export const setFriendVerify = turn('/friend/setFriendVerify')
export const setPhoneAdd = turn('/friend/setPhoneAdd')
export const setGroupAdd = turn('/friend/setGroupAdd')

/** The sister-platform account that the user has bound; without a `kvtUsername` there is none. */
export const kvtUser = () => ajax({ reads: anyRecord as Reader<KvtUser>, url: '/kvt/kvtUser', needToken: true, quiet: true, mayBeEmpty: true })

export function getVipUserInfo(kvtUsername: string) {
  return ajax({ reads: record({ data: anyRecord as Reader<KvtVipUser> }), url: '/kvt/getVipUserInfo', method: 'POST', data: { kvtUsername }, isJson: true, needToken: true, quiet: true })
}

export function getUserVipByUid(uid: number) {
  return ajax({ reads: qvVip, url: '/qvplUser/getUserVipByUid', params: { uid }, needToken: true, quiet: true })
}

/** The id of the skin that the user chose; empty for none */
export const getUserTheme = () => ajax({ reads: text, url: '/user/getUserTheme', needToken: true, quiet: true, mayBeEmpty: true })
export const setUserTheme = (theme: string) => ajax({ url: '/user/setUserTheme', method: 'POST', data: { theme }, isJson: true, needToken: true })

export const getUserInfoRegister = () => ajax({ reads: registeredUser, url: '/user/getUserInfoRegister', method: 'POST', isJson: true, needToken: true, quiet: true })

export const userNewUserInfo = (fid: Id, quiet = false) => ajax({ reads: userProfile, url: '/user/newUserInfo', params: { fid }, needToken: true, quiet })

/** The names of several users at once */
export const getNames = (ids: Id[]) => ajax({ reads: list(easyUser), url: '/user/name', params: { ids: JSON.stringify(ids) }, needToken: true })
/** Whether a user works for the customer service */
export const isUserCustomer = (uid: Id) => ajax({ reads: flag, url: '/userStranger/isUserCustomer', params: { uid }, needToken: true })
/** Reports a user in the reporter's own words. */
export const reportUser = (fid: Id, content: string) => ajax({ url: '/feedback', method: 'POST', data: { fid, content }, isJson: true, needToken: true, makes: 'report' })

/** The password of the signed-in user. It travels in the body: addresses are written down on the way. */
export async function editPass(oldPassword: string, newPassword: string): Promise<void> {
  const { telephone } = useUser().user!
  const [before, after] = [await transformOf(oldPassword, telephone), await transformOf(newPassword, telephone)]
  const isDone = () => ajax({ url: '/user/pwdVerify', method: 'POST', data: { password: after }, needToken: true, quiet: true }).then(() => true)
  await ajax({ url: '/user/password', method: 'PATCH', data: { oldPassword: before, newPassword: after }, needToken: true, isDone })
}

/** Rejects when it isn't the signed-in user's password. */
export async function pwdVerify(password: string): Promise<void> {
  const { telephone } = useUser().user!
  await ajax({ url: '/user/pwdVerify', method: 'POST', data: { password: await transformOf(password, telephone) }, needToken: true })
}

/** How far the user has come with today's tasks on this device */
export const taskProgress = (deviceId: string) => ajax({ url: '/kvt/taskProgress', params: { deviceId }, reads: progress, needToken: true })
/** Rejects when it isn't the answer to that question. */
export const verifyAnswer = (answer: string) => ajax({ url: '/kvt/verifyAnswer', params: { answer }, needToken: true })

/** Proves to the server that a person asks. */
export const aliVerifyCaptcha = (captchaVerifyParam: string) =>
  ajax({ url: '/kvt/aliVerifyCaptcha', method: 'POST', data: { captchaVerifyParam }, isJson: true, needToken: true })

/** The days on which the user came, one after the other */
export const userSignInfo = () => ajax({ url: '/userSign/userSignInfo', reads: signInfo, needToken: true, quiet: true })

const isBound = async () => !!(await kvtUser()).data?.kvtUsername
/** Binds the Quorvel account that goes by this name and password. */
export async function kvtBind(kvtUsername: string, password: string): Promise<void> {
  await ajax({ url: '/kvt/bind', method: 'POST', data: { kvtUsername, password: await transformOf(password, kvtUsername) }, isJson: true, needToken: true, isDone: isBound })
}

/** Binds the Quorvel account of the user's own number. */
export async function telephoneBind(area_code: string, telephone: string, code: string): Promise<void> {
  await ajax({ url: '/kvt/telephoneBind', method: 'POST', data: { area_code, telephone, password: '', code }, isJson: true, needToken: true, isDone: isBound })
}

/** The newest first, `currentPage` from 1 */
export const newFriendLlist = (query: { currentPage: number, lng: number, lat: number }) =>
  ajax({ reads: friendApplicationPage, url: '/newFriend/list', params: { ...query }, needToken: true })
