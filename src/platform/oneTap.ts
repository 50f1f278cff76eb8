import { onPanel } from './panel'

/** The carrier's proof that the number belongs to the card in this phone */
export interface CarrierProof {
  accessToken: string
  openid: string
}

let telephone = ''
onPanel('sim', sim => telephone = sim.telephone)

/** The number of the card in the phone; empty where no carrier tells it. The shells carry no carrier's service. */
export const ownNumber = (): string => telephone

export async function proveNumber(): Promise<CarrierProof> {
  const reply = await fetch('/dev/oneTap', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ telephone: `+86${telephone}` }),
  })
  return (await reply.json()).data
}
