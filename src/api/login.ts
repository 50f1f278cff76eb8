import type { ApiEnvelope } from '@/wire/envelope'
import type { AccountExists, CodeRequest, DeviceFields, KvtToken, LoginFields, PartnerLoginFields, PasswordReply, SignInReply, TokenState } from '@/wire/login'
import { accountExists, customerInfo, kvtToken, passwordReply, tokenState } from '@/wire/login'
import { currentUser } from '@/wire/user'
import { ajax } from './client'
import { hashWithServerSalt } from './hashWithServerSalt'

interface Credentials {
  telephone: string
  code: string
  password: string
}

/** Replaces the typed password of a form by its hash, so that the password never leaves the device. */
async function withHashedPassword<T extends { telephone: string, password: string }>(fields: T): Promise<T> {
  return { ...fields, password: await hashWithServerSalt(fields.password, fields.telephone) }
}

/** Identifies the user by telephone number or, when signing in with one tap, by the carrier's `openid` */
type CodeRequestData = { telephone: string } | { openid: string }

/**
 * Creates the options for a request with a verification code. The code is valid only once, so a retry after a lost
 * response needs the same idempotency key. Requests for different people don't join each other.
 */
const createCodeRequest = (url: string, data: CodeRequestData) => ({ url, method: 'POST', data, isJson: true, makes: `${url} for ${'openid' in data ? data.openid : data.telephone}` })
const signIn = (url: string, data: CodeRequestData): Promise<SignInReply> => ajax({ reads: currentUser, ...createCodeRequest(url, data) })

export async function login(fields: LoginFields): Promise<PasswordReply> {
  return ajax({ reads: passwordReply, url: '/user/login', method: 'POST', data: await withHashedPassword(fields) })
}

export const loginByCode = (fields: Omit<LoginFields, 'password'>): Promise<SignInReply> => signIn('/user/loginByCode', fields)

export const loginQuick = (offer: { accessToken: string, openid: string }): Promise<SignInReply> => signIn('/user/loginQuick', offer)

/** Registers a user. The token in the response is used to upload the new user's avatar. */
export async function fetchRegister(fields: Credentials & { name: string }): Promise<SignInReply> {
  return signIn('/user/register', await withHashedPassword(fields))
}

export async function forgot(fields: Credentials & { cid: string }): Promise<ApiEnvelope> {
  return ajax(createCodeRequest('/user/forgot', await withHashedPassword(fields)))
}

/**
 * Signs in with a sister-platform account and a verification code. A user who has no account here gets one with
 * `password`, repeated as `mvrxPwd`.
 */
export const authCodeLogin = (fields: PartnerLoginFields & { mvrxPwd?: string }): Promise<SignInReply> => signIn('/kvt/authCodeLogin', fields)

export async function kvtLogin(fields: PartnerLoginFields): Promise<SignInReply> {
  return signIn('/kvt/authLogin', await withHashedPassword(fields))
}

/**
 * Returns whether a sister-platform user has an account here. The typed code isn't sent, because URLs may be logged.
 */
export function userIsExist({ areaCode, telephone }: PartnerLoginFields): Promise<ApiEnvelope<AccountExists>> {
  return ajax({ reads: accountExists, url: '/user/userIsExist', params: { areaCode, telephone } })
}

export const qvAuthCodeLogin = (fields: PartnerLoginFields): Promise<SignInReply> => signIn('/qvplUser/authCodeLogin', fields)

/** Signs in with the name and password of a partner-platform account. This endpoint needs the password unhashed. */
export const qvAuthLogin = (fields: PartnerLoginFields): Promise<SignInReply> => signIn('/qvplUser/authLogin', fields)

export function generateKvt(device: DeviceFields): Promise<ApiEnvelope<KvtToken>> {
  return ajax({ reads: kvtToken, url: '/kvt/generateKvt', method: 'POST', data: device, isJson: true, needToken: true })
}

const createCodeSender = (purpose: string, needToken = false) => (request: CodeRequest) => ajax({ url: `/code/${purpose}/${encodeURIComponent(request.telephone)}`, params: request, needToken })

export const getCode = createCodeSender('register')
export const getCodeForgot = createCodeSender('forgot')
export const getCodeLogin = createCodeSender('login')
export const getCodeKVTLogin = createCodeSender('kvtCode')
export const qvplCode = createCodeSender('qvplCode', true)
export const boundKvtCode = (request: CodeRequest) => ajax({ url: '/code/boundKvtCode', params: request, needToken: true })

/** Invalidates a token. A lost connection isn't shown to the user, because the request is retried later. */
export const logout = (token: string, signal: AbortSignal, quiet: boolean) => ajax({ url: '/user/logout', needToken: true, token, signal, quiet, callerRetries: true })

/** Returns whether the token of a saved account is still valid. `cutEncrypt` contains the encrypted token. */
export const switchAccount = (cutEncrypt: string): Promise<ApiEnvelope<TokenState>> => ajax({ reads: tokenState, url: '/user/switchAccount', method: 'POST', data: { cutEncrypt }, isJson: true, needToken: true })

/** Fetches the public profile of a user. */
export const getUserInfo = (id: number | string) => ajax({ reads: currentUser, url: `/user/${id}`, needToken: true })

export function userCustomerInfo(customerId?: number, quiet = false) {
  return ajax({ reads: customerInfo, url: '/userStranger/userCustomerInfo', params: { customerId }, needToken: true, quiet })
}
