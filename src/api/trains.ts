import type { Read, Reader } from '@/common/read'
import type { OrderReply } from '@/wire/bank'
import type { ChangeRequest, PassengerChange, TrainOrder, TrainOrderRequest, TrainPayment } from '@/wire/trains'
import { key, list, longText, sum } from '@/common/read'
import { installedVersion } from '@/platform/appVersion'
import { CHANGE, frequentPassenger, hotCity, nearStation, ORDER, orderPage, stationGroup, trainAccountState, trainListing, trainOrder, trainStop, trainType } from '@/wire/trains'
import { ajax } from './client'

/** Trains and their tickets. The server books them with the railway; the app never speaks to it. */

async function get<Of extends Reader>(path: string, reads: Of, params: Record<string, unknown> = {}): Promise<Read<Of>> {
  return (await ajax({ url: `/qnlt/${path}`, params, reads, needToken: true })).data
}

/** The server knows by itself what it has done already: by who sits on which train, by tickets and documents. */
const post = async (path: string, data: object): Promise<void> =>
  void await ajax({ url: `/qnlt/${path}`, method: 'POST', data, isJson: true, needToken: true, mayBeEmpty: true })

export const getCityList = () => get('trainCityInfo/cityList', list(stationGroup))
export const getHotCities = () => get('trainCityInfo/hotCity', list(hotCity))
export const presentCityTrain = (cityName: string) => get('trainCityInfo/presentCityTrain', list(nearStation), { cityName })
export const queryTrainType = () => get('trainType/list', list(trainType))

export interface TrainQuery {
  fromStation: string
  toStation: string
  /** "2027-01-02" */
  fromDate: string
  /** Codes with commas between them; empty for all */
  trainType: string
}

/** Nothing when no train runs between the two */
export const queryLeftTicket = async (params: TrainQuery) =>
  (await ajax({ url: '/qnlt/train/queryLeftTicket', params: { ...params }, reads: list(trainListing), needToken: true, mayBeEmpty: true })).data

/** Of the whole way of the train, from its first station to its last */
export const queryByTrainCodeV2 = (params: { trainCode: string, trainNo: string, fromDate: string, fromStation: string, toStation: string }) =>
  get('train/queryByTrainCodeV2', list(trainStop), params)
/** For each ticket */
export const serviceCharge = () => get('train/ServiceCharge', sum)

/** Answers the number of the order. */
export const createTrainOrder = async (data: TrainOrderRequest) =>
  (await ajax({ url: '/qnlt/train/createTrainOrder', method: 'POST', data, isJson: true, needToken: true, makes: 'train order', reads: key })).data

export const PAGE_OF_ORDERS = 20
/** `type`: the tab; `currentPage` from 1 */
export const getOrderList = (type: number, currentPage: number) => get('train/getOrderList', orderPage, { currentPage, size: PAGE_OF_ORDERS, type })

/** Asks the railway, which knows an open order best. */
export const getOrderDetail = async (orderNo: string): Promise<TrainOrder> =>
  get('train/getOrderDetail', trainOrder, { orderNo, version: await installedVersion() })
/** The same for a server that doesn't know versions */
export const getOrderDetailVision = (orderNo: string): Promise<TrainOrder> => get('train/getOrderDetail', trainOrder, { orderNo })
/** What the server itself remembers: enough for orders that are over */
export const getLocalOrderDetail = (orderNo: string): Promise<TrainOrder> => get('train/getLocalOrderDetail', trainOrder, { orderNo })
/** Makes the server ask the railway anew. */
export const getSkOrderDetail = (orderNo: string): Promise<TrainOrder> => get('train/skOrderDetail', trainOrder, { orderNo })

export const cancelOrder = (orderNo: string) => post('train/cancelOrder', { orderNo })
export const cancelChange = (chaNo: string) => post('train/cancelChange', { chaNo })

interface Refund {
  mvrxOrderSn: string
  passengerIds: number[]
  /** A passenger of a round trip has two tickets. */
  ticketNos: string[]
}
export const applyRefundTicket = (data: Refund) => post('train/applyRefundTicket', data)
export const changeApplyRefundTicket = (data: Refund & { chaNo: string }) => post('train/changeApplyRefundTicket', data)
export const applyChangeTicket = (data: ChangeRequest) => post('train/applyChangeTicket', data)

/** `data` is what the chosen channel needs. */
export const createPayOrder = (data: TrainPayment): Promise<OrderReply> =>
  ajax({ url: '/aliPay/createPayOrder', method: 'POST', data, isJson: true, needToken: true, reads: longText })
async function isSettled(orderNo: string): Promise<boolean> {
  const { orderStatus, changePay } = await getOrderDetail(orderNo)
  return orderStatus !== ORDER.unpaid && changePay !== CHANGE.unconfirmed
}
/** Where nothing is due there is no channel, and nothing to tell it: the order is settled at once. */
export const settleOrder = (data: Omit<TrainPayment, 'paymentType' | 'payAmount'>) =>
  ajax({ url: '/aliPay/createPayOrder', method: 'POST', data: { ...data, payAmount: 0 }, isJson: true, needToken: true, mayBeEmpty: true, isDone: () => isSettled(data.orderNo) })

export const getUserTrainPhone = () => get('user/getUserTrainPhone', trainAccountState)
/** Both are encrypted. */
export const loginValidateTrainAccount = (data: { trainAccount: string, trainPassword: string }) => post('user/validateTrainAccount', data)
export const getFrequentPassengers = () => get('user/getFrequentPassengers', list(frequentPassenger))
export const editFrequentPassenger = (data: PassengerChange) => post('user/editFrequentPassenger', data)
export const deleteFrequentPassenger = (data: Pick<PassengerChange, 'name' | 'cardType' | 'cardNo'>) => post('user/deleteFrequentPassenger', data)
