import type { CartItemWithShop, DeliveryAddress } from '@/wire/shop'
import { defineStore } from 'pinia'

/** Data of the shop server that several pages share */
export const useShop = defineStore('shop', {
  state: () => ({
    /** The number of cart items that are still on sale */
    cartCount: 0,
    cart: [] as CartItemWithShop[],
    addrList: [] as DeliveryAddress[],
  }),
})
