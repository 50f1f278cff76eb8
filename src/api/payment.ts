import type { OrderReply, PayChannel } from '@/wire/bank'
import { list, longText } from '@/common/read'
import { payChannelConfig, paymentState, pointsWithFee } from '@/wire/bank'
import { ajax } from './client'

/** How something can be paid for, by what it is and the app's version */
export const payConfigList = (species: number, version: number) =>
  ajax({ url: '/payConfig/list', params: { species, version }, needToken: true, reads: list(payChannelConfig), mayBeEmpty: true })

export const buildAuthUrl = () => ajax({ url: '/aliPay/buildAuthUrl', method: 'POST', isJson: true, needToken: true, mayBeEmpty: true })

/** How an order stands. Asked quietly: who waits asks again. */
export const getPaymentState = (mvrxOrderNo: string) =>
  ajax({ url: '/aliPay/orderState', params: { mvrxOrderNo }, needToken: true, reads: paymentState, quiet: true, mayBeUnknown: true })

export const getGfServiceRate = (gfPrice: string, quiet = false) =>
  ajax({ url: '/kvt/getGfServiceRate', params: { gfPrice }, needToken: true, reads: pointsWithFee, quiet })

/** An order as a page or a service has prepared it, and the channel that it is paid through */
export type PreparedOrder = Record<string, unknown> & { paymentType: PayChannel }

const order = (url: string, data: object): Promise<OrderReply> => ajax({ reads: longText, url, method: 'POST', data, isJson: true, needToken: true })

export const hotelCreateAliPayOrder = (prepared: PreparedOrder) => order('/qnlt/hotel/createAliPayOrder', prepared)
export const createAliPayOrderExternalPay = (prepared: PreparedOrder) => order('/externalPay/createAliPayOrder', prepared)
