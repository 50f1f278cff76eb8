/*
 * Stores the delivery addresses and cart lines of buyers, each with an index that finds a user's
 * records by `uid`.
 */
import type { Stored } from '../collection'
import type { DeliveryAddress } from '@/wire/shop'
import { defineCollection } from '../collection'

/**
 * `isDefault` is taken out of the wire type and declared anew as a boolean.
 */
export interface Address extends Stored, Omit<DeliveryAddress, 'addressId' | 'isDefault'> {
  uid: number
  isDefault: boolean
}

export const addresses = defineCollection<Address>('deliveryAddresses')
export const addressesOf = addresses.index(({ uid }) => uid)

export interface CartLine extends Stored {
  uid: number
  goodsId: number
  skuId: number
  quantity: number
  checked?: boolean
}

export const cartLines = defineCollection<CartLine>('cartLines')
export const cartOf = cartLines.index(({ uid }) => uid)
