import type { DeliveryAddress, InCart } from '@/wire/shop'
import { defineStore } from 'pinia'

/** What pages of the shop share, as the shop server last said it. Signing out empties it. */
export const useShop = defineStore('shop', {
  state: () => ({
    /** Lines of the cart that can be bought: the badge on its icon */
    cartCount: 0,
    cart: [] as InCart[],
    addrList: [] as DeliveryAddress[],
  }),
})
