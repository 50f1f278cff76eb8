import type { PartnerLoginFields } from '@/wire/login'
import { readDevice } from '@/platform/device'
import { get_clientid } from '@/session/clientId'

export const AREA_CODE = '+86'

/** Adds the device's details, which signing in with another platform's account requires. */
export async function createPartnerSignInFields(typed: { telephone: string, password?: string, code: string }): Promise<PartnerLoginFields> {
  return { areaCode: AREA_CODE, password: '', ...typed, cid: await get_clientid(), ...await readDevice() }
}
