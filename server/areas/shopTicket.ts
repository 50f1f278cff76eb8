import type { Routes } from '../kernel'
import type { ShopTicket } from '@/wire/shop'
import { ticketFor } from '../shop/ticket'

export function shopTicket(route: Routes) {
  route.get('/shopTicket', ({ session }): ShopTicket => ticketFor(session))
}
