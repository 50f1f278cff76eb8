import type { ApiEnvelope } from './envelope'
import type { CurrentUser } from './user'

/** What every way of signing in answers with; `login_call_back` takes it. */
export type SignInReply = ApiEnvelope<CurrentUser>

export interface DeviceFields {
  deviceId: string
  deviceBrand: string
  deviceModel: string
}

export interface LoginFields {
  /** Area code and account in one */
  telephone: string
  password: string
  code: string
  version: number
  /** Names this installation */
  cid: string
}

/** A sign-in with an account of the sister platform or of the partner */
export interface PartnerLoginFields extends DeviceFields {
  areaCode: string
  telephone: string
  password: string
  code: string
  cid: string
}

/**
 * `isLogin` false: the account doesn't know this device, and a code must follow before anybody is signed in.
 * `telephone` is then the number that it goes to, masked; not every server says it.
 */
export type PasswordReply = ApiEnvelope<(CurrentUser & { isLogin: true }) | { isLogin: false, telephone?: string }>

export interface AccountExists {
  isRegister: boolean
}

export interface KvtToken {
  tokenHead: string
  token: string
}

export interface CodeRequest {
  telephone: string
  captchaVerifyParam: string
  version: number
  [field: string]: unknown
}

export interface StillOpen {
  flag: boolean
}

export interface CustomerInfo {
  isCustomer: boolean
  customerId: number
  customerName: string
}
