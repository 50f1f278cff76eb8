import type { Routes } from '../kernel'
import type { AdTicket } from '@/wire/advertisement'
import { AD_SLOTS } from '@/wire/advertisement'
import { beginViewing, endViewing } from '../promotions/advertisements'
import { Refusal } from '../refusal'
import '../promotions/rewards'

/** Stands in for the service that shows advertisements and knows who has watched one to its end. */
export function advertisement(route: Routes) {
  route.post('/advertisement/start', ({ actor, fields }): AdTicket => {
    const slot = AD_SLOTS.find(one => one === fields.text('slot'))
    if (!slot)
      throw new Refusal('参数有误：slot', 400)
    return { ticket: beginViewing(actor, { slot, userId: fields.line('userId'), extra: fields.line('extra', '') }) }
  })
  route.once.post('/advertisement/watched', ({ actor, fields }): void => endViewing(actor, fields.text('ticket')))
}
