import type { ApiEnvelope } from '@/wire/envelope'
import type { AccountExists, CodeRequest, DeviceFields, KvtToken, LoginFields, PartnerLoginFields, PasswordReply, SignInReply, StillOpen } from '@/wire/login'
import { accountExists, customerInfo, kvtToken, passwordAnswer, stillOpen } from '@/wire/login'
import { currentUser } from '@/wire/user'
import { ajax } from './client'
import { transformOf } from './password'

interface Credentials {
  telephone: string
  code: string
  password: string
}

/** The typed password stays on the device; its transform goes in its place. */
async function withTransform<T extends { telephone: string, password: string }>(fields: T): Promise<T> {
  return { ...fields, password: await transformOf(fields.password, fields.telephone) }
}

/** A code serves once: asked again because the answer got lost, the server must know that it is the same request. */
const withCode = (url: string, data: object) => ({ url, method: 'POST', data, isJson: true, makes: url })
const signIn = (url: string, data: object): Promise<SignInReply> => ajax({ reads: currentUser, ...withCode(url, data) })

export async function login(fields: LoginFields): Promise<PasswordReply> {
  return ajax({ reads: passwordAnswer, url: '/user/login', method: 'POST', data: await withTransform(fields) })
}

export const loginByCode = (fields: Omit<LoginFields, 'password'>): Promise<SignInReply> => signIn('/user/loginByCode', fields)

export const loginQuick = (offer: { accessToken: string, openid: string }): Promise<SignInReply> => signIn('/user/loginQuick', offer)

/** The reply's token serves to send the new user's picture. */
export async function fetchRegister(fields: Credentials & { name: string }): Promise<SignInReply> {
  return signIn('/user/register', await withTransform(fields))
}

export async function forgot(fields: Credentials): Promise<ApiEnvelope> {
  return ajax(withCode('/user/forgot', await withTransform(fields)))
}

/** With `password` and `mvrxPwd` it makes the account that a sister-platform number doesn't have here yet. */
export const authCodeLogin = (fields: PartnerLoginFields & { mvrxPwd?: string }): Promise<SignInReply> => signIn('/kvt/authCodeLogin', fields)

export async function kvtLogin(fields: PartnerLoginFields): Promise<SignInReply> {
  return signIn('/kvt/authLogin', await withTransform(fields))
}

/** Whether a sister-platform number has an account here. The code that was typed beside it has no place in an address. */
export function userIsExist({ areaCode, telephone }: PartnerLoginFields): Promise<ApiEnvelope<AccountExists>> {
  return ajax({ reads: accountExists, url: '/user/userIsExist', params: { areaCode, telephone } })
}

export const qvAuthCodeLogin = (fields: PartnerLoginFields): Promise<SignInReply> => signIn('/qvplUser/authCodeLogin', fields)

/** With the name and password of the partner's account. This server takes the password as typed. */
export const qvAuthLogin = (fields: PartnerLoginFields): Promise<SignInReply> => signIn('/qvplUser/authLogin', fields)

export function generateKvt(device: DeviceFields): Promise<ApiEnvelope<KvtToken>> {
  return ajax({ reads: kvtToken, url: '/kvt/generateKvt', method: 'POST', data: device, isJson: true, needToken: true })
}

const codeTo = (purpose: string, needToken = false) => (request: CodeRequest) => ajax({ url: `/code/${purpose}/${encodeURIComponent(request.telephone)}`, params: request, needToken })

export const getCode = codeTo('register')
export const getCodeForgot = codeTo('forgot')
export const getCodeLogin = codeTo('login')
export const getCodeKVTLogin = codeTo('kvtCode')
export const qvplCode = codeTo('qvplCode', true)
export const boundKvtCode = (request: CodeRequest) => ajax({ url: '/code/boundKvtCode', params: request, needToken: true })

/** Ends a token. A lost connection is no news: that is made up for later. */
export const logout = (token: string, signal: AbortSignal, quiet: boolean) => ajax({ url: '/user/logout', needToken: true, token, signal, quiet, patient: true })

/** Whether a remembered account's token, carried in `cutEncrypt`, still opens it. */
export const switchAccount = (cutEncrypt: string): Promise<ApiEnvelope<StillOpen>> => ajax({ reads: stillOpen, url: '/user/switchAccount', method: 'POST', data: { cutEncrypt }, isJson: true, needToken: true })

/** What others may know of a user */
export const getUserInfo = (id: number | string) => ajax({ reads: currentUser, url: `/user/${id}`, needToken: true })

export function userCustomerInfo(customerId?: number, quiet = false) {
  return ajax({ reads: customerInfo, url: '/userStranger/userCustomerInfo', params: { customerId }, needToken: true, quiet })
}
