import type { ApiEnvelope } from './envelope'
import type { CurrentUser } from './user'
import type { Read, Reader } from '@/common/read'
import { either, flag, maybe, number, record, text } from '@/common/read'
import { currentUser } from './user'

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
export const passwordAnswer = either([record({ ...currentUser.entries, isLogin: flag }), record({ isLogin: flag, telephone: maybe(text) })]) as Reader<PasswordReply['data']>

export const accountExists = record({
  isRegister: flag,
})
export type AccountExists = Read<typeof accountExists>

export const kvtToken = record({
  tokenHead: text,
  token: text,
})
export type KvtToken = Read<typeof kvtToken>

export interface CodeRequest {
  telephone: string
  captchaVerifyParam: string
  version: number
  [field: string]: unknown
}

export const stillOpen = record({
  flag,
})
export type StillOpen = Read<typeof stillOpen>

export const customerInfo = record({
  isCustomer: flag,
  customerId: number,
  customerName: text,
})
export type CustomerInfo = Read<typeof customerInfo>
