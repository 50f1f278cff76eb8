/**
 * Acts as the shop's counter, where a developer ships orders, settles refunds, reviews shop
 * applications and adjusts products and fans. Rows are rebuilt from the server's answer after each
 * action and on a timer. The inputs for carrier, tracking number and refusal reason are shared by
 * all rows and sit outside the list, so redrawing doesn't clear them.
 */
export const title = '商城柜台'

const STATES = { 0: '待支付', 1: '待发货', 2: '已发货', 3: '已取消', 5: '已签收' }

export function draw(section, { ask, element, say }) {
  const list = element('ul', { className: 'scroll' })
  const field = (placeholder, className = 'short') => element('input', { className, placeholder, ariaLabel: placeholder })
  const why = Object.assign(field('拒绝理由', 'wide'), { value: '资料不清晰，请重新提交' })
  // `body` is called at the click, so it picks up what the inputs hold then. Approval and refusal
  // use the same path, and only a refusal carries a `reason`; when `refuses` is undefined, the
  // spread adds nothing.
  const act = (text, path, body, refuses) => element('button', { textContent: text, onclick: async () => {
    await ask(`shop/${path}`, { ...body(), ...refuses && { reason: why.value || '商家拒绝' } })
    say('好了')
    show()
  } })
  const carrier = Object.assign(field('快递公司', 'wide'), { value: '云鹿快递' })
  const number = field('快递单号', 'wide')

  const pictures = (names, text) => names.map(name => element('a', { href: `/dev/shop/picture/${name}`, target: '_blank', textContent: text }))

  // Shipping is offered only for status 1 with payStatus 2, and the refund buttons only when the
  // order has a `refund`. Conditions that fail leave falsy entries, which the filter removes. A
  // blank tracking number is left out of the request instead of being sent empty.
  function orderRow({ id, buyer, shop, goods, status, payStatus, cash, points, urged, refund }) {
    const buttons = [
      status === 1 && payStatus === 2 && act('发货', 'ship', () => ({ orderId: id, carrier: carrier.value, ...number.value && { trackingNo: number.value } })),
      refund && act('同意退款', 'refund', () => ({ orderId: id })),
      refund && act('拒绝退款', 'refund', () => ({ orderId: id }), true),
    ].filter(Boolean)
    // The refund states in `payStatus` take precedence over the delivery state: status 1 with
    // payStatus 3 reads 售后中, not 待发货.
    const state = payStatus === 3 ? '售后中' : payStatus === 4 ? '已退款' : STATES[status]
    return element('li', {}, element('div', { className: 'row' }, element('span', { className: 'wide' }, goods, element('small', {}, `#${id} ${buyer} · ${shop} · ¥${cash} + ${points}工分 · ${state}${urged ? ' · 买家催发货' : ''}${refund ? ` · ${refund.reason}` : ''}`)), ...pictures(refund?.pictures ?? [], '凭证'), ...buttons))
  }

  // Only status 1 is still open to a decision; applications with status 2 or 3 stay listed without
  // buttons.
  function applicationRow({ id, name, title, status, photoFront, photoBack }) {
    const buttons = status === 1 ? [act('通过', 'application', () => ({ id })), act('拒绝', 'application', () => ({ id }), true)] : []
    return element('li', {}, element('div', { className: 'row' }, element('span', { className: 'wide' }, `开店申请：${title}`, element('small', {}, `${name} · ${{ 1: '待审核', 2: '已拒绝', 3: '已通过' }[status]}`)), ...pictures([photoFront, photoBack], '证件'), ...buttons))
  }

  async function show() {
    const { orders, applications } = await ask('shop')
    // Applications come before orders, so pending shop reviews aren't buried under a long order
    // list.
    list.replaceChildren(...applications.map(applicationRow), ...orders.map(orderRow))
  }

  const [product, price, points] = [field('商品ID'), field('现金'), field('工分')]
  // Read afresh for each click, so the price and sale buttons act on the product id that is typed
  // at that moment.
  const goodsOf = () => ({ productId: Number(product.value) })
  const [shop, person, fans] = [field('店铺ID'), field('用户ID'), field('粉丝数')]
  section.append(
    element('div', { className: 'row' }, carrier, number, why),
    list,
    element('div', { className: 'row' }, product, price, points, act('改价', 'price', () => ({ ...goodsOf(), price: price.value || '0', scorePrice: points.value || '0' })), act('下架', 'sale', () => ({ ...goodsOf(), on: false })), act('上架', 'sale', () => ({ ...goodsOf(), on: true }))),
    element('div', { className: 'row' }, shop, act('上架10件商品', 'stock', () => ({ shopId: Number(shop.value), count: 10 })), person, fans, act('增加粉丝', 'fans', () => ({ userId: Number(person.value), count: Number(fans.value) }))),
  )
  show()
  // Hidden tabs don't poll, and a failed poll leaves the present rows in place until the next one
  // succeeds.
  setInterval(() => document.hidden || show().catch(() => {}), 5000)
}
