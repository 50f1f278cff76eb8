import type { PartnerLoginFields } from '@/wire/login'
import { readDevice } from '@/platform/device'
import { get_clientid } from '@/session/clientId'

export const AREA_CODE = '+86'

/** What a sign-in with an account of another platform says of the device that it comes from */
export async function partnerFields(typed: { telephone: string, password?: string, code: string }): Promise<PartnerLoginFields> {
  return { areaCode: AREA_CODE, password: '', ...typed, cid: await get_clientid(), ...await readDevice() }
}
