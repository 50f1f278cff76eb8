import { onDevPanelMessage } from './devPanel'

/** The carrier's proof that the telephone number belongs to the SIM card */
export interface CarrierProof {
  accessToken: string
  openid: string
}

let telephone = ''
onDevPanelMessage('sim', sim => telephone = sim.telephone)

/**
 * Returns the telephone number of the SIM card, or '' if unknown. So far, only the development panel provides one,
 * because phone apps don't include a carrier's service yet.
 */
export const getSimPhoneNumber = (): string => telephone

export async function requestCarrierProof(): Promise<CarrierProof> {
  const reply = await fetch('/dev/oneTap', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ telephone: `+86${telephone}` }),
  })
  return (await reply.json()).data
}
