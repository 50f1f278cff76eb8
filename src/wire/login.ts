import type { ApiEnvelope } from './envelope'
import type { CurrentUser } from './user'
import type { Infer, Schema } from '@/common/schema'
import { firstMatching, flag, number, optional, record, text } from '@/common/schema'
import { currentUser } from './user'

/** The response to every kind of sign-in, handled by `login_call_back` */
export type SignInReply = ApiEnvelope<CurrentUser>

export interface DeviceFields {
  deviceId: string
  deviceBrand: string
  deviceModel: string
}

export interface LoginFields {
  /** Area code and account name */
  telephone: string
  password: string
  code: string
  version: number
  /** Identifies this installation. */
  cid: string
}

/** A sign-in with an account of the sister or partner platform */
export interface PartnerLoginFields extends DeviceFields {
  areaCode: string
  telephone: string
  password: string
  code: string
  cid: string
}

/**
 * The response to a sign-in with a password. If `isLogin` is false, the device is unknown and a code is required;
 * `telephone` is then the masked number to which it is sent, if the server includes it.
 */
export type PasswordReply = ApiEnvelope<(CurrentUser & { isLogin: true }) | { isLogin: false, telephone?: string }>
export const passwordReply = firstMatching([record({ ...currentUser.entries, isLogin: flag }), record({ isLogin: flag, telephone: optional(text) })]) as Schema<PasswordReply['data']>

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
