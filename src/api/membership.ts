import type { PreparedOrder } from './payment'
import type { OrderReply } from '@/wire/bank'
import { list, longText, maybe, record, text } from '@/common/read'
import { rechargedUser, vipPlan } from '@/wire/bank'
import { ajax } from './client'

/** The record stands one level deeper, as the sister platform answers it. */
export const getKvtPriceList = () => ajax({ url: '/kvt/getKvtPriceList', needToken: true, reads: record({ data: list(vipPlan) }) })

export const rechargeUserInfo = (userPhone: string) => ajax({ url: '/kvt/rechargeUserInfo', params: { userPhone }, needToken: true, reads: rechargedUser })

const order = (url: string) => async (prepared: PreparedOrder): Promise<OrderReply> => {
  const reply = await ajax({ reads: record({ data: longText }), url, method: 'POST', data: prepared, isJson: true, needToken: true })
  return { ...reply, data: reply.data.data }
}

export const createOrder = order('/kvt/createOrder')
export const batchCreateOrder = order('/kvt/batchCreateOrder')

/** The numbers for which an order for friends was paid */
export const getOrderVipPhone = (mvrxOrderNo: string) =>
  ajax({ url: '/orderAmountLog/getOrderVipPhone', params: { mvrxOrderNo }, needToken: true, reads: record({ phoneList: maybe(list(text)) }), quiet: true })
