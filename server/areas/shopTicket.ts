import type { Routes } from '../kernel'
import type { ShopTicket } from '@/wire/shop'
import { createShopTicket } from '../shop/ticket'

export function shopTicketRoutes(route: Routes) {
  route.get('/shopTicket', ({ session }): ShopTicket => createShopTicket(session))
}
