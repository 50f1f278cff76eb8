import type { Opened } from '../bank/payments'
import type { Call } from '../kernel'
import { MONEY } from '@/wire/bank'
import { CHANGE_ORDER, ORDER, PAY_FOR } from '@/wire/trains'
import { paysOrders } from '../bank/orderTypes'
import { answerWith, paymentsFor } from '../bank/payments'
import { priceChanged } from '../bank/refusals'
import { isSameSum } from '../bank/sums'
import { Refusal } from '../refusal'
import { paid } from './booking'
import { changePaid } from './changes'
import { dueOfChange, openChange, ownOrder, totalOfOrder } from './order'

interface Bill {
  orderNo: string
  /** Of a change of tickets */
  chaNo?: string
}

function settle({ orderNo, chaNo }: Bill): void {
  if (!(chaNo ? changePaid(orderNo, chaNo) : paid(orderNo)))
    throw new Refusal('订单已关闭')
}

const bills = paymentsFor<Bill>('trainTickets', { paid: settle })

/** What is due follows from the order. Where that is nothing, the order is settled at once. */
function open({ actor: { id: uid }, fields }: Call, orderType: number): Opened | undefined {
  const orderNo = fields.text('orderNo')
  /** What the app has shown, as it came */
  const shown = fields.text('payAmount')
  const order = ownOrder(uid, orderNo)
  const change = orderType === PAY_FOR.change ? openChange(order) : undefined
  const isOpen = orderType === PAY_FOR.change ? change?.status === CHANGE_ORDER.unconfirmed : order.status === ORDER.unpaid
  if (!isOpen)
    throw new Refusal('订单状态已更新，请刷新后查看')
  const { train } = change ?? order.rides[0]
  const due = change ? dueOfChange(change) : totalOfOrder(order)
  const about = { orderNo, chaNo: change?.chaNo }
  if (!due.eq(0))
    return bills.open({ uid, sum: due.toString(), title: `${change ? '火车票改签' : '火车票'} ${train.fromStation}-${train.toStation}`, kind: MONEY.travel, about, channel: fields.text('paymentType', ''), number: change?.chaNo ?? order.customerOrderNo, shown, until: change?.payLimit ?? order.payLimit })
  if (!isSameSum(0, shown))
    throw priceChanged()
  settle(about)
}

for (const orderType of Object.values(PAY_FOR)) {
  paysOrders(orderType, (call) => {
    const opened = open(call, orderType)
    return opened && answerWith(opened)
  })
}
