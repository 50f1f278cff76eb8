import type { Routes } from '../kernel'
import type { ShopTicket } from '@/wire/shop'
import { createShopTicket } from '../shop/ticket'

/** Issues the ticket that proves the user's session to the shop, because the shop must never get the user's token. */
export function shopAccessTicketRoutes(route: Routes) {
  route.get('/shopTicket', ({ session }): ShopTicket => createShopTicket(session))
}
