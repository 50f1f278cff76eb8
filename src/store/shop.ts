import type { CartItemWithShop, DeliveryAddress } from '@/wire/shop'
import { defineStore } from 'pinia'

/** Data of the shop server that several pages share */
export const useShop = defineStore('shop', {
  state: () => ({
    /** The number of available items in the cart */
    cartCount: 0,
    cart: [] as CartItemWithShop[],
    addrList: [] as DeliveryAddress[],
  }),
})
