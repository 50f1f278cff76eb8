import type { Id } from '@/common/ids'
import type { Schema } from '@/common/schema'
import type { KvtUser, KvtVipUser } from '@/wire/user'
import { anyRecord, flag, list, record, text } from '@/common/schema'
import { useUser } from '@/store/user'
import { signInfo, taskProgressRecord } from '@/wire/advertisement'
import { currentUser, easyUser, friendApplicationPage, miniProgramUser, qvVip, userProfile } from '@/wire/user'
import { ajax } from './client'
import { hashWithServerSalt } from './hashWithServerSalt'

/** Fetches the signed-in user's own record. */
export const getUserInfo = (quiet = true) => ajax({ reads: currentUser, url: '/user/getUserInfo', needToken: true, quiet })

const editProfile = (url: string, params: Record<string, unknown>) => ajax({ url, method: 'PATCH', params, needToken: true })
export const editName = (name: string) => editProfile('/user/name', { name })
export const editMotto = (motto: string) => editProfile('/user/motto', { motto })
/** Sets the user's gender: 0 female, 1 male. */
export const editGender = (gender: number) => editProfile('/user/gender', { gender })

/**
 * Creates a request that switches a privacy setting on or off. The response lacks the new value, which is in the user's
 * own record.
 */
const createToggleRequest = (url: string) => () => ajax({ url, needToken: true, callerRetries: true })
export const setFriendVerify = createToggleRequest('/friend/setFriendVerify')
export const setPhoneAdd = createToggleRequest('/friend/setPhoneAdd')
export const setGroupAdd = createToggleRequest('/friend/setGroupAdd')

/** Fetches the user's linked Quorvel account; without one, `kvtUsername` is missing or empty. */
export const kvtUser = () => ajax({ reads: anyRecord as Schema<KvtUser>, url: '/kvt/kvtUser', needToken: true, quiet: true, mayBeEmpty: true })

export function getVipUserInfo(kvtUsername: string) {
  return ajax({ reads: record({ data: anyRecord as Schema<KvtVipUser> }), url: '/kvt/getVipUserInfo', method: 'POST', data: { kvtUsername }, isJson: true, needToken: true, quiet: true })
}

export function getUserVipByUid(uid: number) {
  return ajax({ reads: qvVip, url: '/qvplUser/getUserVipByUid', params: { uid }, needToken: true, quiet: true })
}

/** Fetches the id of the app theme that the user has selected; empty for none. */
export const getUserTheme = () => ajax({ reads: text, url: '/user/getUserTheme', needToken: true, quiet: true, mayBeEmpty: true })
export const setUserTheme = (theme: string) => ajax({ url: '/user/setUserTheme', method: 'POST', data: { theme }, isJson: true, needToken: true })

export const getUserInfoRegister = () => ajax({ reads: miniProgramUser, url: '/user/getUserInfoRegister', method: 'POST', isJson: true, needToken: true, quiet: true })

export const userNewUserInfo = (fid: Id, quiet = false) => ajax({ reads: userProfile, url: '/user/newUserInfo', params: { fid }, needToken: true, quiet })

/** Fetches the names of several users at once. */
export const getNames = (ids: Id[]) => ajax({ reads: list(easyUser), url: '/user/name', params: { ids: JSON.stringify(ids) }, needToken: true })
/** Returns whether a user works in customer service. */
export const isUserCustomer = (uid: Id) => ajax({ reads: flag, url: '/userStranger/isUserCustomer', params: { uid }, needToken: true })
/** Reports a user to the operators; `content` describes why. */
export const reportUser = (fid: Id, content: string) => ajax({ url: '/feedback', method: 'POST', data: { fid, content }, isJson: true, needToken: true, makes: `report of user ${fid}` })

/** Changes the user's password. Passwords are sent in the body, because URLs may be logged. */
export async function editPass(oldPassword: string, newPassword: string): Promise<void> {
  const { telephone } = useUser().user!
  const [oldHash, newHash] = [await hashWithServerSalt(oldPassword, telephone), await hashWithServerSalt(newPassword, telephone)]
  const isDone = () => ajax({ url: '/user/pwdVerify', method: 'POST', data: { password: newHash }, needToken: true, quiet: true }).then(() => true)
  await ajax({ url: '/user/password', method: 'PATCH', data: { oldPassword: oldHash, newPassword: newHash }, needToken: true, isDone })
}

/** Checks a typed password; rejects unless it is the signed-in user's. */
export async function pwdVerify(password: string): Promise<void> {
  const { telephone } = useUser().user!
  await ajax({ url: '/user/pwdVerify', method: 'POST', data: { password: await hashWithServerSalt(password, telephone) }, needToken: true })
}

/**
 * Fetches how many advertisements have earned points on this device today and how many can, and the question that the
 * user answers with `verifyAnswer`.
 */
export const taskProgress = (deviceId: string) => ajax({ url: '/kvt/taskProgress', params: { deviceId }, reads: taskProgressRecord, needToken: true })
/** Answers the question that tells people from robots. Rejects if the answer is wrong. */
export const verifyAnswer = (answer: string) => ajax({ url: '/kvt/verifyAnswer', params: { answer }, needToken: true })

/** Sends the `captchaVerifyParam` of a solved captcha, which is valid only once. */
export const aliVerifyCaptcha = (captchaVerifyParam: string) =>
  ajax({ url: '/kvt/aliVerifyCaptcha', method: 'POST', data: { captchaVerifyParam }, isJson: true, needToken: true })

/** Fetches on how many days in a row the user has checked in, and whether today is among them. */
export const userSignInfo = () => ajax({ url: '/userSign/userSignInfo', reads: signInfo, needToken: true, quiet: true })

const isAccountLinked = async () => !!(await kvtUser()).data?.kvtUsername
/** Links an account of the sister platform Quorvel to the signed-in user, by its name and password. */
export async function kvtBind(kvtUsername: string, password: string): Promise<void> {
  await ajax({ url: '/kvt/bind', method: 'POST', data: { kvtUsername, password: await hashWithServerSalt(password, kvtUsername) }, isJson: true, needToken: true, isDone: isAccountLinked })
}

/**
 * Links the account that a telephone number has on the sister platform Quorvel to the signed-in user, who confirms the
 * number with a code.
 */
export async function telephoneBind(area_code: string, telephone: string, code: string): Promise<void> {
  await ajax({ url: '/kvt/telephoneBind', method: 'POST', data: { area_code, telephone, password: '', code }, isJson: true, needToken: true, isDone: isAccountLinked })
}

/** Fetches the friend requests that the user has received or sent, newest first; `currentPage` starts at 1. */
export const newFriendLlist = (query: { currentPage: number, lng: number, lat: number }) =>
  ajax({ reads: friendApplicationPage, url: '/newFriend/list', params: { ...query }, needToken: true })
