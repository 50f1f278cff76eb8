import type { Routes } from '../../kernel'
import type { OrderPage, TrainOrder } from '@/wire/trains'
import { read } from '@/common/read'
import { changeRequest, trainOrderRequest } from '@/wire/trains'
import { Refusal } from '../../refusal'
import { book, cancel } from '../../trains/booking'
import { cancelChange, changeTickets } from '../../trains/changes'
import { ownOrder } from '../../trains/order'
import { refund } from '../../trains/refunds'
import { showEntry, showOrder, TABS } from '../../trains/shown'
import { trainOrdersOf } from '../../world/trains'
import '../../trains/payments'

export function trainOrders({ get, post }: Routes) {
  post('/qnlt/train/createTrainOrder', ({ request, actor, fields }): string => {
    const wanted = read(trainOrderRequest, request.body)
    if (!wanted)
      throw new Refusal('请选择车次和席别')
    return book(actor.id, wanted, fields.text('requestId', ''))
  })

  get('/qnlt/train/getOrderList', ({ fields, actor }): OrderPage => {
    const [page, size] = [Math.max(1, fields.number('currentPage', 1)), fields.number('size', 20)]
    const isInTab = TABS[fields.number('type', 0)] ?? TABS[0]
    const found = trainOrdersOf(actor.id).filter(isInTab).sort((one, other) => other.id - one.id)
    return { records: found.slice((page - 1) * size, page * size).map(showEntry), total: found.length }
  })

  for (const path of ['getOrderDetail', 'getLocalOrderDetail', 'skOrderDetail'])
    get(`/qnlt/train/${path}`, ({ fields, actor }): TrainOrder => showOrder(ownOrder(actor.id, fields.text('orderNo'))))

  post('/qnlt/train/cancelOrder', ({ fields, actor }): void => cancel(actor.id, fields.text('orderNo')))
  post('/qnlt/train/cancelChange', ({ fields, actor }): void => cancelChange(actor.id, fields.text('chaNo')))
  post('/qnlt/train/applyChangeTicket', ({ request, actor }): void => {
    const wanted = read(changeRequest, request.body)
    if (!wanted)
      throw new Refusal('请选择车次和席别')
    changeTickets(actor.id, wanted)
  })

  for (const path of ['applyRefundTicket', 'changeApplyRefundTicket']) {
    post(`/qnlt/train/${path}`, ({ fields, actor }): void => refund(actor.id, fields.text('mvrxOrderSn'), {
      passengerIds: fields.ids('passengerIds'),
      ticketNos: fields.list<string>('ticketNos', []).map(String),
      chaNo: path.startsWith('change') ? fields.text('chaNo') : undefined,
    }))
  }
}
