import type { Routes } from '../kernel'
import type { AdTicket } from '@/wire/advertisement'
import { AD_SLOTS } from '@/wire/advertisement'
import { redeemAdTicket, startAdViewing } from '../promotions/advertisements'
import { Refusal } from '../refusal'
import '../promotions/rewards'

/**
 * Starts advertisements, and rewards users who have watched one to the end. A real server learns that from the
 * advertising service.
 */
export function adRewardRoutes(route: Routes) {
  route.post('/advertisement/start', ({ actor, fields }): AdTicket => {
    const slot = AD_SLOTS.find(one => one === fields.text('slot'))
    if (!slot)
      throw new Refusal('参数有误：slot', 400)
    return { ticket: startAdViewing(actor, { slot, userId: fields.line('userId'), extra: fields.line('extra', '') }) }
  })
  route.once.post('/advertisement/watched', ({ actor, fields }): void => redeemAdTicket(actor, fields.text('ticket')))
}
