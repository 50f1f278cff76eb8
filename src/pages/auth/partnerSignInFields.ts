import type { PartnerLoginFields } from '@/wire/login'
import { getDeviceInfo } from '@/platform/device'
import { get_clientid } from '@/session/clientId'

export const AREA_CODE = '+86'

/**
 * Adds the device's details to what the user has typed, because signing in with another platform's account requires
 * them.
 */
export async function addDeviceDetails(typed: { telephone: string, password?: string, code: string }): Promise<PartnerLoginFields> {
  return { areaCode: AREA_CODE, password: '', ...typed, cid: await get_clientid(), ...await getDeviceInfo() }
}
