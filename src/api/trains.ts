import type { Infer, Schema } from '@/common/schema'
import type { OrderReply } from '@/wire/bank'
import type { ChangeRequest, PassengerChange, TrainOrder, TrainOrderRequest, TrainPayment } from '@/wire/trains'
import { amount, key, list, longText } from '@/common/schema'
import { getRunningVersionCode } from '@/platform/appVersion'
import { frequentPassenger, hotCity, nearStation, orderPage, stationGroup, TICKET_CHANGE_STATE, TRAIN_ORDER_STATUS, trainAccountState, trainListing, trainOrder, trainStop, trainType } from '@/wire/trains'
import { ajax } from './client'

/** Train tickets. The server books them with the railway. */

async function getFromTrains<Of extends Schema>(path: string, reads: Of, params: Record<string, unknown> = {}): Promise<Infer<Of>> {
  return (await ajax({ url: `/qnlt/${path}`, params, reads, needToken: true })).data
}

/**
 * Sends a request that changes something, such as a refund. The server recognises repeated requests by train, passenger
 * and ticket, so they need no idempotency key.
 */
const postToTrains = async (path: string, data: object): Promise<void> =>
  void await ajax({ url: `/qnlt/${path}`, method: 'POST', data, isJson: true, needToken: true, mayBeEmpty: true })

export const getCityList = () => getFromTrains('trainCityInfo/cityList', list(stationGroup))
export const getHotCities = () => getFromTrains('trainCityInfo/hotCity', list(hotCity))
export const presentCityTrain = (cityName: string) => getFromTrains('trainCityInfo/presentCityTrain', list(nearStation), { cityName })
export const queryTrainType = () => getFromTrains('trainType/list', list(trainType))

export interface TrainQuery {
  fromStation: string
  toStation: string
  /** The day of departure, such as "2027-01-02" */
  fromDate: string
  /** Codes of the types of trains, separated by commas; empty for all */
  trainType: string
}

/** Fetches the trains between two stations with their available tickets. Returns undefined if there are none. */
export const queryLeftTicket = async (params: TrainQuery) =>
  (await ajax({ url: '/qnlt/train/queryLeftTicket', params: { ...params }, reads: list(trainListing), needToken: true, mayBeEmpty: true })).data

/** Fetches all stops of a train, also those beyond the user's stations. */
export const queryByTrainCodeV2 = (params: { trainCode: string, trainNo: string, fromDate: string, fromStation: string, toStation: string }) =>
  getFromTrains('train/queryByTrainCodeV2', list(trainStop), params)
/** Fetches the service fee per ticket. */
export const serviceCharge = () => getFromTrains('train/ServiceCharge', amount)

/** Creates an order and returns its number. */
export const createTrainOrder = async (data: TrainOrderRequest) =>
  (await ajax({ url: '/qnlt/train/createTrainOrder', method: 'POST', data, isJson: true, needToken: true, makes: 'train order', reads: key })).data

export const TRAIN_ORDERS_PER_PAGE = 20
/**
 * Fetches a page of the user's train orders; `type` is the index of the selected tab, and `currentPage` starts at 1.
 */
export const getOrderList = (type: number, currentPage: number) => getFromTrains('train/getOrderList', orderPage, { currentPage, size: TRAIN_ORDERS_PER_PAGE, type })

/** Fetches an order with its current state from the railway. */
export const getOrderDetail = async (orderNo: string): Promise<TrainOrder> =>
  getFromTrains('train/getOrderDetail', trainOrder, { orderNo, version: await getRunningVersionCode() })
/** Like `getOrderDetail`, for servers that don't know its parameter `version` */
export const getOrderDetailVision = (orderNo: string): Promise<TrainOrder> => getFromTrains('train/getOrderDetail', trainOrder, { orderNo })
/** Fetches an order without asking the railway, which is enough for completed orders. */
export const getLocalOrderDetail = (orderNo: string): Promise<TrainOrder> => getFromTrains('train/getLocalOrderDetail', trainOrder, { orderNo })
/** Makes the server refresh an order from the railway, and returns it. */
export const getSkOrderDetail = (orderNo: string): Promise<TrainOrder> => getFromTrains('train/skOrderDetail', trainOrder, { orderNo })

export const cancelOrder = (orderNo: string) => postToTrains('train/cancelOrder', { orderNo })
export const cancelChange = (chaNo: string) => postToTrains('train/cancelChange', { chaNo })

interface Refund {
  mvrxOrderSn: string
  passengerIds: number[]
  /** The numbers of the tickets to return. On a round trip, each passenger has two. */
  ticketNos: string[]
}
export const applyRefundTicket = (data: Refund) => postToTrains('train/applyRefundTicket', data)
export const changeApplyRefundTicket = (data: Refund & { chaNo: string }) => postToTrains('train/changeApplyRefundTicket', data)
export const applyChangeTicket = (data: ChangeRequest) => postToTrains('train/applyChangeTicket', data)

/**
 * Creates the payment for a train order or a ticket change. The `data` of the response is what the chosen payment
 * method needs.
 */
export const createPayOrder = (data: TrainPayment): Promise<OrderReply> =>
  ajax({ url: '/aliPay/createPayOrder', method: 'POST', data, isJson: true, needToken: true, reads: longText })
async function isOrderCompleted(orderNo: string): Promise<boolean> {
  const { orderStatus, changePay } = await getOrderDetail(orderNo)
  return orderStatus !== TRAIN_ORDER_STATUS.unpaid && changePay !== TICKET_CHANGE_STATE.unconfirmed
}
/** Completes a train order or ticket change that costs nothing and therefore needs no payment method. */
export const completeFreeOrder = (data: Omit<TrainPayment, 'paymentType' | 'payAmount'>) =>
  ajax({ url: '/aliPay/createPayOrder', method: 'POST', data: { ...data, payAmount: 0 }, isJson: true, needToken: true, mayBeEmpty: true, isDone: () => isOrderCompleted(data.orderNo) })

export const getUserTrainPhone = () => getFromTrains('user/getUserTrainPhone', trainAccountState)
/** Signs in to the user's account at the railway. Name and password must be passed encrypted. */
export const loginValidateTrainAccount = (data: { trainAccount: string, trainPassword: string }) => postToTrains('user/validateTrainAccount', data)
export const getFrequentPassengers = () => getFromTrains('user/getFrequentPassengers', list(frequentPassenger))
export const editFrequentPassenger = (data: PassengerChange) => postToTrains('user/editFrequentPassenger', data)
export const deleteFrequentPassenger = (data: Pick<PassengerChange, 'name' | 'cardType' | 'cardNo'>) => postToTrains('user/deleteFrequentPassenger', data)
