/** A password sign-in that waits for the check of a device that the account doesn't know */
export interface UnknownDevice {
  telephone: string
  area_code: string
  /** Where the code goes, masked; not every server says it. */
  sent_to: string
  version: number
  cid: string
}
