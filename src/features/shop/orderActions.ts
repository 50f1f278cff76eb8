import type { OrderAction } from './orders'
import type { ShopOrder } from '@/wire/shop'
import { orderCancel, orderDelete, orderReceived, orderUpdateAddress, remindSeller } from '@/api/shop/order'
import { jump_url } from '@/frame/navigation'
import { hint_text } from '@/frame/overlays'
import { confirmAndRun, useSubmit } from '@/frame/submit'
import { pickAddress } from './deliveryAddresses'
import { openGoods } from './openGoods'
import { ORDER_ACTION } from './orders'

export interface OrderActionHandlers {
  /** Called when the user wants to pay: pays the order, or opens the page for it. */
  pay: (order: ShopOrder) => unknown
  /** Called when the order has changed, or may have changed: the page should reload it. */
  onChanged: (order: ShopOrder) => unknown
  onRemoved: (order: ShopOrder) => unknown
}

/** Runs what the buttons of an order do, in lists and on detail pages; only one action runs at a time. */
export function useOrderActions({ pay, onChanged, onRemoved }: OrderActionHandlers) {
  /** Asks for confirmation, runs an action of an order, and shows a message when it's done. */
  async function confirmAction(question: string, order: ShopOrder, work: (orderId: number) => Promise<unknown>, done: string, { then = onChanged, failure = '' } = {}) {
    // After a failure, reloads the order: it may have changed, for example on another device.
    const act = () => work(order.orderId).catch(async (error) => {
      await onChanged(order)
      throw error
    })
    if (!await confirmAndRun(question, { title: '提示', failure }, act))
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
      // Reloads the order after a failure, too: without a response, the server may have changed the address all the
      // same.
      await onChanged(order)
    }
  }

  const openPage = (path: string) => ({ orderId }: ShopOrder) => jump_url(`/pages/live_goods/${path}`, { orderId })

  const ACTIONS: Record<OrderAction, (order: ShopOrder) => unknown> = {
    [ORDER_ACTION.pay]: pay,
    [ORDER_ACTION.cancel]: order => confirmAction('确定取消该订单吗？', order, orderCancel, '取消订单成功'),
    [ORDER_ACTION.remove]: order => confirmAction('确定删除该订单吗？', order, orderDelete, '订单删除成功', { then: onRemoved }),
    [ORDER_ACTION.address]: changeAddress,
    [ORDER_ACTION.urge]: async ({ orderId }) => {
      await remindSeller(orderId)
      hint_text('已提醒商家尽快发货', 'success')
    },
    [ORDER_ACTION.again]: ({ productId }) => openGoods(productId),
    [ORDER_ACTION.receive]: order => confirmAction('请确认已收到商品，确认后款项将付给商家', order, orderReceived, '确认收货成功', { failure: '确认收货失败' }),
    [ORDER_ACTION.refund]: openPage('apply_service'),
    [ORDER_ACTION.review]: openPage('evaluate'),
    [ORDER_ACTION.afterSale]: openPage('refund_detail'),
  }
  return useSubmit((order: ShopOrder, action: OrderAction) => ACTIONS[action](order), { isRepeatable: true })
}
