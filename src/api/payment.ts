import type { OrderReply, PaymentMethod } from '@/wire/bank'
import { list, longText } from '@/common/schema'
import { payChannelConfig, paymentState, pointsWithFee } from '@/wire/bank'
import { ajax } from './client'

/** Fetches the available payment methods for a kind of order (`species`) and a version of the app. */
export const payConfigList = (species: number, version: number) =>
  ajax({ url: '/payConfig/list', params: { species, version }, needToken: true, reads: list(payChannelConfig), mayBeEmpty: true })

export const buildAuthUrl = () => ajax({ url: '/aliPay/buildAuthUrl', method: 'POST', isJson: true, needToken: true, mayBeEmpty: true })

/** Fetches whether an order has been paid. Errors aren't shown, because the caller asks again. */
export const getPaymentState = (mvrxOrderNo: string) =>
  ajax({ url: '/aliPay/orderState', params: { mvrxOrderNo }, needToken: true, reads: paymentState, quiet: true, isOptionalEndpoint: true })

export const getGfServiceRate = (gfPrice: string, quiet = false) =>
  ajax({ url: '/kvt/getGfServiceRate', params: { gfPrice }, needToken: true, reads: pointsWithFee, quiet })

/** An order prepared by a page or feature, with the chosen payment method */
export type PreparedOrder = Record<string, unknown> & { paymentType: PaymentMethod }

const postOrder = (url: string, data: object): Promise<OrderReply> => ajax({ reads: longText, url, method: 'POST', data, isJson: true, needToken: true })

export const hotelCreateAliPayOrder = (prepared: PreparedOrder) => postOrder('/qnlt/hotel/createAliPayOrder', prepared)
export const createAliPayOrderExternalPay = (prepared: PreparedOrder) => postOrder('/externalPay/createAliPayOrder', prepared)
