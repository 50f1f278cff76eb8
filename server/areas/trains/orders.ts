/*
 * Registers the train order routes: booking, listing, details, cancelling, changing and refunding.
 * Each handler reads its input, adds the id of the signed-in user, and leaves the work to the
 * modules in `trains/`, so the rules about states and money aren't found here. Bodies of bookings
 * and changes must match a schema before anything is started; the other handlers read single
 * fields.
 */
import type { Routes } from '../../kernel'
import type { OrderPage, TrainOrder } from '@/wire/trains'
import { tryParseWithSchema } from '@/common/schema'
import { changeRequest, trainOrderRequest } from '@/wire/trains'
import { Refusal } from '../../refusal'
import { cancelTrainOrder, createTrainOrder } from '../../trains/booking'
import { cancelChange, startTicketChange } from '../../trains/changes'
import { TAB_FILTERS, toOrderEntry, toTrainOrder } from '../../trains/format'
import { getOwnTrainOrder } from '../../trains/orderState'
import { startTicketRefund } from '../../trains/refunds'
import { trainOrdersOf } from '../../world/trains'
import '../../trains/payments'

export function trainOrdersRoutes({ get, post }: Routes) {
  post('/qnlt/train/createTrainOrder', ({ request, actor, fields }): string => {
    const data = tryParseWithSchema(trainOrderRequest, request.body)
    if (!data)
      throw new Refusal('请选择车次和席别')
    return createTrainOrder(actor.id, data, fields.text('requestId', ''))
  })

  get('/qnlt/train/getOrderList', ({ fields, actor }): OrderPage => {
    // Pages count from 1, so page 2 with size 20 is `slice(20, 40)`. Without the lower limit, page
    // 0 would become `slice(-20, 0)`, which is empty.
    const [page, size] = [Math.max(1, fields.number('currentPage', 1)), fields.number('size', 20)]
    // An unknown tab number falls back to the filter of tab 0.
    const isInTab = TAB_FILTERS[fields.number('type', 0)] ?? TAB_FILTERS[0]
    // Higher ids come first. `total` below counts the matches before paging.
    const matches = trainOrdersOf(actor.id).filter(isInTab).sort((one, other) => other.id - one.id)
    return { records: matches.slice((page - 1) * size, page * size).map(toOrderEntry), total: matches.length }
  })

  for (const path of ['getOrderDetail', 'getLocalOrderDetail', 'skOrderDetail'])
    get(`/qnlt/train/${path}`, ({ fields, actor }): TrainOrder => toTrainOrder(getOwnTrainOrder(actor.id, fields.text('orderNo'))))

  post('/qnlt/train/cancelOrder', ({ fields, actor }): void => cancelTrainOrder(actor.id, fields.text('orderNo')))
  post('/qnlt/train/cancelChange', ({ fields, actor }): void => cancelChange(actor.id, fields.text('chaNo')))
  post('/qnlt/train/applyChangeTicket', ({ request, actor }): void => {
    const data = tryParseWithSchema(changeRequest, request.body)
    if (!data)
      throw new Refusal('请选择车次和席别')
    startTicketChange(actor.id, data)
  })

  for (const path of ['applyRefundTicket', 'changeApplyRefundTicket']) {
    // Both paths start the same refund; `chaNo` is passed on just for `changeApplyRefundTicket`,
    // the path that begins with "change".
    post(`/qnlt/train/${path}`, ({ fields, actor }): void => startTicketRefund(actor.id, fields.text('mvrxOrderSn'), {
      passengerIds: fields.ids('passengerIds'),
      ticketNos: fields.list<string>('ticketNos', []).map(String),
      chaNo: path.startsWith('change') ? fields.text('chaNo') : undefined,
    }))
  }
}
