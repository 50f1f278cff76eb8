import type { Routes } from '../kernel'
import type { AdTicket } from '@/wire/advertisement'
import { AD_SLOTS } from '@/wire/advertisement'
import { rewardFinishedAd, startAd } from '../promotions/advertisements'
import { Refusal } from '../refusal'
import '../promotions/rewards'

/** Simulates the advertising service, which knows who has watched an advertisement to the end. */
export function advertisementRoutes(route: Routes) {
  route.post('/advertisement/start', ({ actor, fields }): AdTicket => {
    const slot = AD_SLOTS.find(one => one === fields.text('slot'))
    if (!slot)
      throw new Refusal('参数有误：slot', 400)
    return { ticket: startAd(actor, { slot, userId: fields.line('userId'), extra: fields.line('extra', '') }) }
  })
  route.once.post('/advertisement/watched', ({ actor, fields }): void => rewardFinishedAd(actor, fields.text('ticket')))
}
