import type { APIRequestContext, Page } from '@playwright/test'
import type { Person } from './people'
import { cashierButton, PAY_PASSWORD, paymentMethod, payWithMoney, typeDigits } from './payments'
import { button, createPerson, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, receivedRequests, simulatePhoneEvent, tapAndPause, topPage } from './people'
import { expect, test } from './test'

const PRODUCT_FOR_MONEY = '高温白瓷马克杯 380ml'
const PRODUCT_FOR_MONEY_AND_POINTS = '晨光手冲咖啡豆 227克'
const SHOP_HOME = '/#/pages/live_goods/index'

const createBuyer = (request: APIRequestContext, name: string, points = 1000): Promise<Person> => createPerson(request, name, [], { points })

/** Sends a request to the shop with that person's token, without the app. */
async function requestShopAs(request: APIRequestContext, { token }: Person, path: string, data: object = {}) {
  const { data: { ticket } } = await (await request.get('/shopTicket', { headers: { 'access-token': token } })).json()
  return (await (await request.post(`/shop/api/${path}`, { data, headers: { 'x-user-ticket': ticket } })).json()).data
}

async function fetchFirst(request: APIRequestContext, { token }: Person, list: string) {
  const { data: { ticket } } = await (await request.get('/shopTicket', { headers: { 'access-token': token } })).json()
  return (await (await request.get(`/shop/api/${list}`, { headers: { 'x-user-ticket': ticket } })).json()).data.records[0]
}
const findGoods = (request: APIRequestContext, buyer: Person, word: string) =>
  fetchFirst(request, buyer, `product/product/list?size=1&keyword=${encodeURIComponent(word)}`)

const addAddress = (request: APIRequestContext, buyer: Person, address = '文三路138号', isDefault = 1) =>
  requestShopAs(request, buyer, 'user/address/create', { consignee: buyer.user.name, mobile: '13800000000', province: '浙江省', city: '杭州市', district: '西湖区', address, isDefault })

async function openGoods(page: Page, name: string) {
  await fieldByPlaceholder(page, '户外背包').fill(name)
  await tapAndPause(button(page, '搜索'))
  await expectPage(page, 'pages/live_goods/goods_search')
  await tapAndPause(topPage(page).getByText(name).first())
  await expect(topPage(page).getByRole('heading', { name })).toBeVisible()
}

async function payPoints(page: Page) {
  await expect(topPage(page).getByText('请输入WP二级密码')).toBeVisible()
  await typeDigits(page, PAY_PASSWORD)
}

test('three cups are found, ordered once, paid, delivered and reviewed', async ({ browser, request }) => {
  const buyer = await createBuyer(request, '陈雨')
  const page = await openApp(browser, buyer, SHOP_HOME)
  await openGoods(page, PRODUCT_FOR_MONEY)
  await tapAndPause(button(page, '加入购物车'))
  await expect(topPage(page).getByText('请选择地址')).toBeVisible()
  await button(page, '增加').click()
  await button(page, '增加').click()
  await button(page, '立即购买').click()
  await expectHint(page, '请选择收货地址')

  await addAddress(request, buyer)
  await tapAndPause(topPage(page).getByText('请选择地址'))
  await tapAndPause(topPage(page).getByText('文三路138号'))
  await expectPage(page, 'pages/live_goods/purchase_popup')
  await tapAndPause(button(page, '立即购买'))
  // Going back to change the quantity keeps the newly selected address.
  await addAddress(request, buyer, '公司', 0)
  await tapAndPause(topPage(page).getByText('文三路138号'))
  await tapAndPause(topPage(page).getByText('公司'))
  await expect(topPage(page).getByText('公司')).toBeVisible()
  await tapAndPause(button(page, '返回'))
  await tapAndPause(button(page, '立即购买'))
  await expect(topPage(page).getByText('公司')).toBeVisible()
  await expect(topPage(page).getByText('合计:')).toContainText('59.7')
  // A double tap creates only one order.
  await button(page, '去支付').dblclick()
  await payWithMoney(page)
  await expect(topPage(page).getByRole('heading', { name: '待发货' })).toBeVisible()
  expect((await receivedRequests(request, '/shop/api/order/create')).length).toBe(1)

  const { records: [{ orderId }] } = await requestShopAs(request, buyer, 'order/list', { type: 1, page: 1, size: 10 })
  await devRequest(request, 'shop/ship', { orderId, carrier: '云鹿快递', trackingNo: 'YL123456' })
  await openPage(page, `/pages/live_goods/order_detail?orderId=${orderId}`)
  await expect(topPage(page).getByRole('heading', { name: '待收货' })).toBeVisible()
  await expect(topPage(page).getByText('云鹿快递 YL123456')).toBeVisible()
  await tapAndPause(button(page, '查看物流'))
  await expect(topPage(page).getByText('运输中')).toBeVisible()
  await tapAndPause(button(page, '返回'))

  await button(page, '确认订单').click()
  await page.getByRole('button', { name: '确定', exact: true }).click()
  await expect(topPage(page).getByRole('heading', { name: '已签收' })).toBeVisible()
  await tapAndPause(button(page, '去评价'))
  await topPage(page).getByRole('radio', { name: '5星' }).click()
  await fieldByPlaceholder(page, '感觉怎么样，跟大家分享一下吧～').fill('每天早上都用它喝咖啡')
  await button(page, '发布').click()
  await expectHint(page, '评价成功')
  await expect(topPage(page).getByRole('heading', { name: '已签收' })).toBeVisible()
  await expect(button(page, '去评价')).toBeHidden()
})

test('a changed price is displayed before ordering, even after a restart', async ({ browser, request }) => {
  const buyer = await createBuyer(request, '赵婉婷')
  await addAddress(request, buyer)
  const page = await openApp(browser, buyer, SHOP_HOME)
  await openGoods(page, PRODUCT_FOR_MONEY)
  await tapAndPause(button(page, '加入购物车'))
  await tapAndPause(button(page, '立即购买'))
  await expect(topPage(page).getByText('合计:')).toContainText('19.9')
  await page.reload()
  await expect(topPage(page).getByText('合计:')).toContainText('19.9')
  const productId = Number(/orderId=(\d+)/.exec(page.url())![1])
  await devRequest(request, 'shop/price', { productId, price: '25', scorePrice: '0' })
  await button(page, '去支付').click()
  await expect(topPage(page).getByText('合计:')).toContainText('25')
  expect((await requestShopAs(request, buyer, 'order/list', { type: 1 })).total).toBe(0)
  await button(page, '去支付').click()
  await expectPage(page, 'pages/choose_payment/choose_payment')
  expect((await requestShopAs(request, buyer, 'order/list', { type: 1 })).total).toBe(1)
})

test('an order placed while another page covers the form opens when the user returns', async ({ browser, request }) => {
  const buyer = await createBuyer(request, '顾南')
  await addAddress(request, buyer)
  const page = await openApp(browser, buyer, SHOP_HOME)
  await openGoods(page, PRODUCT_FOR_MONEY)
  await tapAndPause(button(page, '加入购物车'))
  await tapAndPause(button(page, '立即购买'))
  await devRequest(request, 'fault', { path: '/shop/api/order/create', mode: 'slow', ms: 1500 })
  await tapAndPause(button(page, '去支付'))
  await expect(topPage(page).getByText('文三路138号')).toBeVisible()
  await expect(topPage(page).getByRole('button', { name: /文三路138号/ })).toBeHidden()
  await openPage(page, '/pages/member/setting')
  await expect.poll(async () => (await requestShopAs(request, buyer, 'order/list', { type: 1 })).total).toBe(1)
  await expectPage(page, 'pages/member/setting')
  await simulatePhoneEvent(page, 'back')
  await expectPage(page, 'pages/choose_payment/choose_payment')
})

test('an order is paid with points, then money, and the refund returns both', async ({ browser, request }) => {
  const buyer = await createBuyer(request, '林夏')
  await addAddress(request, buyer)
  const page = await openApp(browser, buyer, SHOP_HOME)
  await openGoods(page, PRODUCT_FOR_MONEY_AND_POINTS)
  await tapAndPause(button(page, '加入购物车'))
  await tapAndPause(button(page, '立即购买'))
  await tapAndPause(button(page, '去支付'))
  await expectPage(page, 'pages/live_goods/checkstand')
  await button(page, '去支付').click()
  await expectHint(page, '请先完成工分兑换')
  await button(page, '去兑换').click()
  await payPoints(page)
  await expect(topPage(page).getByText('已兑换200工分')).toBeVisible()
  // The order keeps its state after a restart.
  await page.reload()
  await expect(topPage(page).getByText('已兑换200工分')).toBeVisible()
  await button(page, '去支付').click()
  await payWithMoney(page)
  await expect.poll(async () => (await requestShopAs(request, buyer, 'order/list', { type: 3 })).total).toBe(1)

  const { records: [{ orderId }] } = await requestShopAs(request, buyer, 'order/list', { type: 3 })
  await openPage(page, `/pages/live_goods/order_detail?orderId=${orderId}`)
  await tapAndPause(button(page, '申请退款'))
  await tapAndPause(topPage(page).getByText('我要退款（无需退货）'))
  await fieldByPlaceholder(page, '补充描述，有助于商家更好的处理售后问题').fill('买多了')
  await button(page, '提交').click()
  await expect(topPage(page).getByText('请等待卖家处理')).toBeVisible()
  await devRequest(request, 'shop/refund', { orderId })
  await openPage(page, `/pages/live_goods/refund_detail?orderId=${orderId}`)
  await expect(topPage(page).getByText('退款已原路返回至您的账户中')).toBeVisible()
  expect(Number((await devRequest(request, `purse?userId=${buyer.user.id}`)).points)).toBe(1000)
})

test('a cart with products of two shops has exact totals, and unavailable products can be removed', async ({ browser, request }) => {
  const buyer = await createBuyer(request, '何悦')
  await addAddress(request, buyer)
  const [cup, bag] = [await findGoods(request, buyer, PRODUCT_FOR_MONEY), await findGoods(request, buyer, '户外背包')]
  for (const { productId } of [cup, bag])
    await requestShopAs(request, buyer, 'cart/cart/addToCart', { productId, skuId: productId * 100 + 1, quantity: 3 })

  const page = await openApp(browser, buyer, SHOP_HOME)
  await tapAndPause(topPage(page).getByRole('button', { name: '购物车，2件' }))
  await topPage(page).getByRole('checkbox', { name: '全部', exact: true }).click()
  await expect(topPage(page).getByText('合计：')).toContainText(String((Number(cup.productPrice) * 300 + Number(bag.productPrice) * 300) / 100))

  // Quick taps are all counted, but the shop only gets the first quantity and, once that is saved, the last.
  const cups = topPage(page).getByRole('group', { name: '数量' }).last()
  await devRequest(request, 'fault', { path: '/shop/api/cart/cart/updateItem', mode: 'slow', ms: 800 })
  for (const _ of '123')
    await cups.getByRole('button', { name: '增加' }).click()
  await expect(cups).toContainText('6')
  await expect.poll(async () => (await receivedRequests(request, '/shop/api/cart/cart/updateItem')).length).toBe(2)
  for (const _ of '123')
    await cups.getByRole('button', { name: '减少' }).click()
  await expect.poll(async () => JSON.stringify(await requestShopAs(request, buyer, 'cart/cart/list', { page: 1, size: 10 }))).not.toMatch(/"quantity":[^3]/)

  // The variant can be changed only after the new quantity is saved, so that neither change is lost.
  await devRequest(request, 'fault', { path: '/shop/api/cart/cart/updateItem', mode: 'slow', ms: 800 })
  const bags = topPage(page).locator('section', { hasText: '背包' })
  await bags.getByRole('button', { name: '增加' }).click()
  await bags.getByRole('button').first().click()
  await expectPage(page, 'pages/live_goods/purchase_popup')
  await expect(topPage(page).getByRole('group', { name: '数量' })).toContainText('4')
  await topPage(page).getByRole('button', { name: '关闭' }).click()

  await devRequest(request, 'shop/sale', { productId: bag.productId, on: false })
  await tapAndPause(button(page, '去结算'))
  await expect(topPage(page).getByText('没有加载出来')).toBeVisible()
  await tapAndPause(button(page, '返回'))
  await expect(topPage(page).getByText('合计：')).toContainText('59.7')
  await button(page, '1件商品已下架，去清理').click()
  await topPage(page).getByRole('checkbox', { name: bag.productName }).click()
  await button(page, '清理(1)').click()
  await expectHint(page, '删除成功')
  await expect(topPage(page).getByText('没有失效的商品')).toBeVisible()
})

test('without enough points for one order, the others can still be paid, and use the last selected address', async ({ browser, request }) => {
  const buyer = await createBuyer(request, '沈一诺', 200)
  await addAddress(request, buyer)
  await addAddress(request, buyer, '公司', 0)
  for (const name of [PRODUCT_FOR_MONEY, PRODUCT_FOR_MONEY_AND_POINTS]) {
    const { data: { ticket } } = await (await request.get('/shopTicket', { headers: { 'access-token': buyer.token } })).json()
    const { productId } = (await (await request.get(`/shop/api/product/product/list?size=1&keyword=${encodeURIComponent(name)}`, { headers: { 'x-user-ticket': ticket } })).json()).data.records[0]
    await requestShopAs(request, buyer, 'cart/cart/addToCart', { productId, skuId: productId * 100 + 1, quantity: 1 })
  }
  const page = await openApp(browser, buyer, '/#/pages/live_goods/shopping_cart')
  await topPage(page).getByRole('checkbox', { name: '全部', exact: true }).click()
  await tapAndPause(button(page, '去结算'))
  await tapAndPause(topPage(page).getByText('文三路138号'))
  await tapAndPause(topPage(page).getByText('公司'))
  await expect(topPage(page).getByText('公司')).toBeVisible()
  await tapAndPause(button(page, '返回'))
  await tapAndPause(button(page, '去结算'))
  await expect(topPage(page).getByText('公司')).toBeVisible()
  await tapAndPause(button(page, '去支付'))

  // The order costs 200 points and a fee, so the buyer's 200 points aren't enough.
  await expect(topPage(page).getByText('工分不足无法兑换')).toBeVisible()
  await expect(topPage(page).getByText('完成工分兑换后再支付')).toBeVisible()
  await button(page, '去支付').click()
  await payWithMoney(page)
  await expect(topPage(page).getByText('完成工分兑换后再支付')).toBeHidden()
  const { records: [order] } = await requestShopAs(request, buyer, 'order/list', { type: 3 })
  expect([order.productName, order.address]).toEqual([PRODUCT_FOR_MONEY, '公司'])
  await button(page, '取消订单').click()
  await page.getByRole('button', { name: '确定', exact: true }).click()
  await expect.poll(async () => (await requestShopAs(request, buyer, 'order/list', { type: 3 })).total).toBe(1)
})

test('a refused seller applies again, gets a shop and presents products in a broadcast; a pinned product keeps its number', async ({ browser, request }) => {
  const seller = await createBuyer(request, '周明远')
  const page = await openApp(browser, seller, '/#/pages/live_goods/open_sell_goods')
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation({ latitude: 30.2766, longitude: 120.1506 })
  const paper = { name: 'card.png', mimeType: 'image/png', buffer: await (await request.get('/file/goods/notebook-1-0-1.png')).body() }
  async function addPapers() {
    for (const name of ['身份证正面', '身份证反面']) {
      const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, name).click()])
      await chooser.setFiles(paper)
    }
    await expect(topPage(page).getByText('已加密处理')).toHaveCount(2)
  }
  const decide = async (answer: object) => {
    const { applications: [{ id }] } = await devRequest(request, 'shop')
    await devRequest(request, 'shop/application', { id, ...answer })
  }

  await openPage(page, '/pages/live_goods/anchor_add_goods')
  await expect(topPage(page).getByText('请先开通直播带货')).toBeVisible()
  await tapAndPause(button(page, '开通直播带货'))
  await expect(topPage(page).getByText('未满足')).toHaveCount(2)
  await button(page, '立即开通').click()
  await expectHint(page, '请先开通Quorvel')
  await tapAndPause(button(page, '去开通'))
  await topPage(page).getByRole('checkbox').click()
  await tapAndPause(button(page, '立即入驻').first())
  await expectPage(page, 'pages/live_goods/register_merchant')
  await button(page, '提交审核').click()
  await expectHint(page, '请上传身份证正面')
  await addPapers()
  await fieldByPlaceholder(page, '请填写商户名称').fill('明远手作')
  await tapAndPause(button(page, '店铺地址'))
  await expect(topPage(page).getByRole('radio').first()).toBeChecked()
  await tapAndPause(button(page, '确认选点'))
  await fieldByPlaceholder(page, '请填写商户电话').fill('13800000003')
  await fieldByPlaceholder(page, '请输入店铺介绍').fill('木头做的小东西')
  await button(page, '提交审核').click()
  await expect(topPage(page).getByText('资料审核中')).toBeVisible()

  await decide({ reason: '证件照片不清晰' })
  await tapAndPause(button(page, '返回'))
  await tapAndPause(button(page, '去开通'))
  await expect(topPage(page).getByText('证件照片不清晰')).toBeVisible()
  await tapAndPause(button(page, '重新提交'))
  await expect(fieldByPlaceholder(page, '请填写商户名称')).toHaveValue('明远手作')
  await addPapers()
  await button(page, '提交审核').click()
  await expect(topPage(page).getByText('资料审核中')).toBeVisible()
  await decide({})

  await devRequest(request, 'shop/fans', { userId: seller.user.id, count: 99 })
  await tapAndPause(button(page, '返回'))
  await expect(topPage(page).getByText('当前粉丝 99')).toBeVisible()
  await expect(topPage(page).getByText('未满足')).toHaveCount(1)
  await devRequest(request, 'shop/fans', { userId: seller.user.id, count: 100 })
  await button(page, '立即开通').click()
  await expectHint(page, '开通成功')

  await openPage(page, '/pages/live_goods/anchor_goods')
  await tapAndPause(button(page, '添加商品'))
  await topPage(page).getByRole('tab', { name: '商品' }).click()
  for (const at of [0, 1, 2])
    await topPage(page).locator('[data-scroller]').getByRole('checkbox').nth(at).click()
  await expect(topPage(page).getByText('已选3/100')).toBeVisible()
  await button(page, '添加').click()
  const goods = topPage(page).getByRole('article')
  await expect(goods).toHaveCount(3)
  await goods.nth(2).getByRole('button', { name: '讲解' }).click()
  await expect(goods.first().getByText('讲解中')).toBeVisible()
  await expect(goods.locator('.look b')).toHaveText(['3', '1', '2'])
  await goods.first().getByRole('button', { name: '取消' }).click()
  await expect(topPage(page).getByText('讲解中')).toBeHidden()
})

test('a payment for one order doesn\'t close the dialog of another', async ({ browser, request }) => {
  const buyer = await createBuyer(request, '陈雨')
  const page = await openApp(browser, buyer, SHOP_HOME)
  await addAddress(request, buyer)
  const { productId } = await findGoods(request, buyer, PRODUCT_FOR_MONEY)
  const { addressId: userAddressId } = await fetchFirst(request, buyer, 'user/address/list')
  const leaveUnpaid = async () => {
    const { orderId } = await requestShopAs(request, buyer, 'order/create', { productId, skuId: productId * 100 + 1, purchaseQuantity: 1, userAddressId })
    await openPage(page, `/pages/live_goods/order_detail?orderId=${orderId}`)
    await tapAndPause(button(page, '立即支付'))
    await paymentMethod(page, '微信支付').click()
    await button(page, '立即支付').click()
    await expect(cashierButton(page, '直接返回应用')).toBeVisible()
    const order = new URL((await page.locator('iframe[title="收银台"]').getAttribute('src'))!).searchParams.get('order')
    await cashierButton(page, '直接返回应用').click()
    await expect(page.getByText('暂未收到支付结果。')).toBeVisible()
    return order
  }
  const first = await leaveUnpaid()
  await page.getByRole('button', { name: '知道了' }).click()
  const second = await leaveUnpaid()
  await devRequest(request, 'charge', { order: first, way: 'pay' })
  await expectHint(page, '支付成功')
  await expect(page.getByText('暂未收到支付结果。')).toBeVisible()
  await devRequest(request, 'charge', { order: second, way: 'pay' })
  await expect(page.getByText('暂未收到支付结果。')).toBeHidden()
})
