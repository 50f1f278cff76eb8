import type { OrderAction } from './orders'
import type { ShopOrder } from '@/wire/shop'
import { orderCancel, orderDelete, orderReceived, orderUpdateAddress, orderUrge } from '@/api/shop/order'
import { jump_url } from '@/frame/navigation'
import { hint_text } from '@/frame/overlays'
import { doConfirmed, useSubmit } from '@/frame/submit'
import { pickAddress } from './addresses'
import { openGoods } from './openGoods'
import { ACTION } from './orders'

export interface OrderSteps {
  /** Pays, or leads to where it is paid. */
  pay: (order: ShopOrder) => unknown
  /** The order isn't what it was. */
  changed: (order: ShopOrder) => unknown
  removed: (order: ShopOrder) => unknown
}

/** What the buttons of an order do, wherever it stands; one at a time. */
export function useOrderActions({ pay, changed, removed }: OrderSteps) {
  /** Asks first, and says afterwards that it is done. */
  async function sure(question: string, order: ShopOrder, work: (orderId: number) => Promise<unknown>, done: string, { then = changed, failure = '' } = {}) {
    // Refused, the order isn't what it was: another phone has paid it, or the shop has sent it.
    const act = () => work(order.orderId).catch(async (error) => {
      await changed(order)
      throw error
    })
    if (!await doConfirmed(question, { title: '提示', failure }, act))
      return
    hint_text(done, 'success')
    await then(order)
  }

  async function changeAddress(order: ShopOrder) {
    const address = await pickAddress('addr_amend')
    if (!address)
      return
    try {
      await orderUpdateAddress(order.orderId, address.addressId)
      hint_text('修改成功', 'success')
    }
    finally {
      // Without an answer the parcel may go there all the same.
      await changed(order)
    }
  }

  const opens = (path: string) => ({ orderId }: ShopOrder) => jump_url(`/pages/live_goods/${path}`, { orderId })

  const works: Record<OrderAction, (order: ShopOrder) => unknown> = {
    [ACTION.pay]: pay,
    [ACTION.cancel]: order => sure('确定取消该订单吗？', order, orderCancel, '取消订单成功'),
    [ACTION.remove]: order => sure('确定删除该订单吗？', order, orderDelete, '订单删除成功', { then: removed }),
    [ACTION.address]: changeAddress,
    [ACTION.urge]: async ({ orderId }) => {
      await orderUrge(orderId)
      hint_text('已提醒商家尽快发货', 'success')
    },
    [ACTION.again]: ({ productId }) => openGoods(productId),
    [ACTION.receive]: order => sure('请确认已收到商品，确认后款项将付给商家', order, orderReceived, '确认收货成功', { failure: '确认收货失败' }),
    [ACTION.refund]: opens('apply_service'),
    [ACTION.review]: opens('evaluate'),
    [ACTION.afterSale]: opens('refund_detail'),
  }
  return useSubmit((order: ShopOrder, action: OrderAction) => works[action](order), { again: true })
}
