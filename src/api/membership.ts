import { ajax } from './client'

const get = <T>(url: string, params: Record<string, unknown> = {}) => ajax<T>({ url, params, needToken: true })
const post = <T>(url: string, data: object = {}) => ajax<T>({ url, method: 'POST', data, isJson: true, needToken: true })

/** What a membership costs */
export interface VipPlan {
  id: number
  title: string
  /** The list price, and the price to pay */
  price: number | string
  payPrice: number | string
}

/** The record stands one level deeper, as the sister platform answers it. */
export const getKvtPriceList = () => get<{ data: VipPlan[] }>('/kvt/getKvtPriceList')

/** Somebody for whom a membership is bought */
export interface RechargedUser {
  uid: number
  avatar: string
  username: string
  telephone: string
  /** The number here isn't the one that holds the membership: the buyer is asked first. */
  isUpWindow: boolean
}

export const rechargeUserInfo = (userPhone: string) => get<RechargedUser>('/kvt/rechargeUserInfo', { userPhone })

/** The order that a page has prepared, and the channel that it is paid through */
export type PaidOrder = Record<string, unknown> & { paymentType: string }

/** They answer with what the payment channel wants to know. */
export const createOrder = (order: PaidOrder) => post<{ data: unknown }>('/kvt/createOrder', order)
export const batchCreateOrder = (order: PaidOrder) => post<{ data: unknown }>('/kvt/batchCreateOrder', order)
export const hotelCreateAliPayOrder = (order: PaidOrder) => post<unknown>('/qnlt/hotel/createAliPayOrder', order)
export const createAliPayOrderExternalPay = (order: Record<string, unknown>) => post<unknown>('/externalPay/createAliPayOrder', order)

/** The numbers for which an order for friends was paid */
export const getOrderVipPhone = (mvrxOrderNo: string) => get<{ phoneList: string[] }>('/orderAmountLog/getOrderVipPhone', { mvrxOrderNo })

/** What a sum of points comes to with the fee */
export interface PointsWithFee {
  gfPriceEnd: number | string
  exchangeRatePercent: string
}

export const getGfServiceRate = (gfPrice: number | string) => get<PointsWithFee>('/kvt/getGfServiceRate', { gfPrice })

export interface PaymentChannel {
  payType: 'alipay' | 'jlAlipay' | 'wxpay' | 'fastpay'
  /** 1: recommended */
  recommend: number
  /** The bound bank cards of "fastpay"; `isDefault` 1 the one that is used */
  voList?: (Record<string, unknown> & { isDefault: number })[]
}

/** How something can be paid for, by what it is and the app's version */
export const payConfigList = (species: number | string, version: number) => get<PaymentChannel[]>('/payConfig/list', { species, version })
export const buildAuthUrl = () => post<unknown>('/aliPay/buildAuthUrl')
