import type { DeliveryAddress } from '@/wire/shop'
import { deliveryAddress, shopPage } from '@/wire/shop'
import { set, shop } from './client'

export type AddressForm = Omit<DeliveryAddress, 'addressId'>

export const addressList = (params: { page: number, size: number }) => shop({ url: '/api/user/address/list', params, reads: shopPage(deliveryAddress) })
export const addressDetail = (id: number) => shop({ url: '/api/user/address/detail', params: { id }, reads: deliveryAddress })
export const addressCreate = (data: AddressForm) => shop({ url: '/api/user/address/create', method: 'post', data })
export const addressUpdate = (data: DeliveryAddress) => set('/api/user/address/update', data)
export const addressDel = (id: number) => shop({ url: '/api/user/address/del', method: 'post', data: { id } })
export const changeDefault = (addressId: number) => set('/api/user/address/changeDefault', {}, { addressId })
