/*
 * Manages the user's delivery addresses in the shop. Creating one can search the list for the
 * result of an earlier attempt, and a list that has loaded clears the pending attempts.
 */
import type { DeliveryAddress } from '@/wire/shop'
import { createShopPageSchema, deliveryAddress } from '@/wire/shop'
import { forgetAttempts, matchesSentText } from '../writes/pendingWrites'
import { shop } from './client'

/**
 * The search for an earlier attempt requests one page of this size.
 */
const MAX_ADDRESSES = 200
export type AddressForm = Omit<DeliveryAddress, 'addressId'>

export async function addressList(params: { page: number, size: number }, quiet = false) {
  const addresses = await shop({ url: '/api/user/address/list', params, reads: createShopPageSchema(deliveryAddress), quiet })
  forgetAttempts('address')
  return addresses
}
export const addressDetail = (id: number) => shop({ url: '/api/user/address/detail', params: { id }, reads: deliveryAddress })
/**
 * Builds the mark for both the form and the stored records, so the two stay comparable. Other
 * fields don't count towards a match.
 */
const markOfAddress = ({ consignee, mobile, address }: AddressForm) => `${consignee} ${mobile} ${address}`
export const addressCreate = (data: AddressForm) => shop({ url: '/api/user/address/create', method: 'post', data, makes: {
  what: 'address',
  mark: markOfAddress(data),
  async findExisting(earlier) {
    const { data: { records } } = await addressList({ page: 1, size: MAX_ADDRESSES })
    // A match yields an empty question if `isSame` is set and an undefined one otherwise; without
    // a match nothing is returned.
    return records.some(one => matchesSentText(markOfAddress(one), earlier)) ? { question: earlier.isSame ? '' : undefined } : undefined
  },
} })
export const addressUpdate = (data: DeliveryAddress) => shop({ url: '/api/user/address/update', method: 'post', data })
export const addressDel = (id: number) => shop({ url: '/api/user/address/del', method: 'post', data: { id } })
export const changeDefault = (addressId: number) => shop({ url: '/api/user/address/changeDefault', method: 'post', params: { addressId } })
