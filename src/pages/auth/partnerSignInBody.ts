import type { PartnerLoginFields } from '@/wire/login'
import { getDeviceInfo } from '@/platform/device'
import { get_clientid } from '@/session/clientId'

export const AREA_CODE = '+86'

/**
 * Returns the fields for signing in with another platform's account: what the user has typed, and the device's
 * details.
 */
export async function createPartnerSignInBody(typed: { telephone: string, password?: string, code: string }): Promise<PartnerLoginFields> {
  return { areaCode: AREA_CODE, password: '', ...typed, cid: await get_clientid(), ...await getDeviceInfo() }
}
