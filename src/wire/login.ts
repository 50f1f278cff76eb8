import type { ApiEnvelope } from './envelope'
import type { CurrentUser } from './user'
import type { Infer, Schema } from '@/common/schema'
import { anyOf, flag, number, optional, record, text } from '@/common/schema'
import { currentUser } from './user'

/** The response to a successful sign-in of any kind, which `login_call_back` handles */
export type SignInReply = ApiEnvelope<CurrentUser>

export interface DeviceFields {
  deviceId: string
  deviceBrand: string
  deviceModel: string
}

export interface LoginFields {
  /** An area code, followed by the telephone number or account name with which the user signs in */
  telephone: string
  password: string
  code: string
  version: number
  /** Identifies this installation of the app; "H5" on devices without a push service, such as browsers */
  cid: string
}

/** What the app sends to sign in with an account of the sister platform (kvt) or the partner platform (qvpl) */
export interface PartnerLoginFields extends DeviceFields {
  areaCode: string
  telephone: string
  password: string
  code: string
  cid: string
}

/**
 * The response to a sign-in with a password. If `isLogin` is false, the user hasn't signed in on this device before and
 * must also enter a code. The code is sent to `telephone`, a masked number that some servers omit.
 */
export type PasswordReply = ApiEnvelope<(CurrentUser & { isLogin: true }) | { isLogin: false, telephone?: string }>
export const passwordReply = anyOf([record({ ...currentUser.entries, isLogin: flag }), record({ isLogin: flag, telephone: optional(text) })]) as Schema<PasswordReply['data']>

export const accountExists = record({
  isRegister: flag,
})
export type AccountExists = Infer<typeof accountExists>

export const kvtToken = record({
  tokenHead: text,
  token: text,
})
export type KvtToken = Infer<typeof kvtToken>

export interface CodeRequest {
  telephone: string
  captchaVerifyParam: string
  version: number
  [field: string]: unknown
}

export const tokenState = record({
  flag,
})
export type TokenState = Infer<typeof tokenState>

export const customerInfo = record({
  isCustomer: flag,
  customerId: number,
  customerName: text,
})
export type CustomerInfo = Infer<typeof customerInfo>
