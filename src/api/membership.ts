import type { PreparedOrder } from './payment'
import type { OrderReply } from '@/wire/bank'
import { list, longText, optional, record, text } from '@/common/schema'
import { rechargedUser, vipPlan } from '@/wire/bank'
import { ajax } from './client'

/**
 * Fetches the prices of memberships. They are in `data.data`, because the sister platform nests them one level deeper.
 */
export const getKvtPriceList = () => ajax({ url: '/kvt/getKvtPriceList', needToken: true, reads: record({ data: list(vipPlan) }) })

export const rechargeUserInfo = (userPhone: string) => ajax({ url: '/kvt/rechargeUserInfo', params: { userPhone }, needToken: true, reads: rechargedUser })

const createOrderRequest = (url: string) => async (prepared: PreparedOrder): Promise<OrderReply> => {
  const reply = await ajax({ reads: record({ data: longText }), url, method: 'POST', data: prepared, isJson: true, needToken: true })
  return { ...reply, data: reply.data.data }
}

export const createOrder = createOrderRequest('/kvt/createOrder')
export const batchCreateOrder = createOrderRequest('/kvt/batchCreateOrder')

/** Fetches the telephone numbers of the people whose memberships an order paid; the user may be one of them. */
export const getOrderVipPhone = (mvrxOrderNo: string) =>
  ajax({ url: '/orderAmountLog/getOrderVipPhone', params: { mvrxOrderNo }, needToken: true, reads: record({ phoneList: optional(list(text)) }), quiet: true })
