/**
 * Data of a sign-in with a password that must also be confirmed by a code, because the device is new for the account
 */
export interface UnknownDeviceSignIn {
  telephone: string
  area_code: string
  /** The masked telephone number that receives the code; empty if the server doesn't return the number */
  sent_to: string
  version: number
  cid: string
}
