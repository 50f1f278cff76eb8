import type { DeliveryAddress } from '@/wire/shop'
import { deliveryAddress, shopPage } from '@/wire/shop'
import { clearPending } from '../writes/pendingWrites'
import { shop } from './client'

export type AddressForm = Omit<DeliveryAddress, 'addressId'>

export async function addressList(params: { page: number, size: number }) {
  const addresses = await shop({ url: '/api/user/address/list', params, reads: shopPage(deliveryAddress) })
  clearPending('address')
  return addresses
}
export const addressDetail = (id: number) => shop({ url: '/api/user/address/detail', params: { id }, reads: deliveryAddress })
export const addressCreate = (data: AddressForm) => shop({ url: '/api/user/address/create', method: 'post', data, makes: 'address' })
export const addressUpdate = (data: DeliveryAddress) => shop({ url: '/api/user/address/update', method: 'post', data })
export const addressDel = (id: number) => shop({ url: '/api/user/address/del', method: 'post', data: { id } })
export const changeDefault = (addressId: number) => shop({ url: '/api/user/address/changeDefault', method: 'post', params: { addressId } })
