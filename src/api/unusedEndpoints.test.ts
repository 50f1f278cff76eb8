/*
 * Runs one long test against a local server that starts before it and closes after it. The test
 * first prepares what the calls need, such as a live room, a solved captcha and an unpaid order.
 * It then goes through a table of calls in sequence and compares the collected answers in a single
 * assertion. Last come the refusals: of a payment report for the unpaid order, and of requests by
 * user 3 for things that belong to user 1.
 */
import type { TestServer } from '../../server/testing'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { Device, startLocalServerForApps } from '@/messaging/testing'
import { SHOP_ORDER_STATUS } from '@/wire/shop'

let server: TestServer
beforeAll(async () => server = await startLocalServerForApps())
afterAll(() => server.close())

/** Replaces `XMLHttpRequest`, which Node.js lacks. */
class Upload {
  /**
   * The handlers start as no-ops, so `send` can call them even if the caller sets none.
   */
  upload: { onprogress?: (event: object) => void } = {}
  status = 0
  responseText = ''
  onload = () => {}
  onloadend = () => {}
  private readonly headers = new Headers()
  private url = ''
  open = (_: string, url: string) => this.url = url
  setRequestHeader = (name: string, value: string) => this.headers.set(name, value)
  /**
   * `status` and `responseText` are filled before `onload` runs, so that the handler can read
   * them. If `fetch` rejects, no handler is called.
   */
  async send(body: FormData) {
    const reply = await fetch(this.url, { method: 'POST', headers: this.headers, body })
    this.upload.onprogress?.({ loaded: 1, total: 1 })
    this.status = reply.status
    this.responseText = await reply.text()
    this.onload()
    this.onloadend()
  }
}

/** No page uses these endpoints, so only this test notices when one breaks. */
it('supports the endpoints that no page uses', async () => {
  vi.stubGlobal('XMLHttpRequest', Upload)
  const { data: { user, token } } = await server.phone().post('/dev/signIn', { userId: 1 })
  const phone = server.phone(token)
  const device = await new Device(user, token).start()
  const [account, live, login, merchants, message, note, trains, users] = await Promise.all([
    import('./account'),
    import('./live'),
    import('./login'),
    import('./merchants'),
    import('./message'),
    import('./note'),
    import('./trains'),
    import('./user'),
  ])
  const [cart, order, product, seller] = await Promise.all([import('./shop/cart'), import('./shop/order'), import('./shop/product'), import('./shop/seller')])
  const { addressList } = await import('./shop/address')
  const { orderPayNotify } = await import('@/features/shop/orders')

  // Creates the entry that the `permissionFriend` case expects back.
  await account.setPermissionTargetId('POST', 2, 1)
  await phone.post('/imRoomInfo/add', { liveTitle: '来坐坐', type: 0, extend: JSON.stringify({ direction: 1, streamType: 0, imInfo: '11' }) })
  // The development endpoint reveals the solution `left` of the puzzle, and verifying it yields
  // the parameter for `aliVerifyCaptcha`. That is valid only once, so a second case would need its
  // own puzzle.
  const { data: { id: puzzle } } = await phone.get('/captcha')
  const { data: { left } } = await phone.get(`/dev/captcha?id=${puzzle}`)
  const { data: { captchaVerifyParam } } = await phone.post('/captcha/verify', { id: puzzle, left })
  const [favourite] = (await note.findCollects()).data
  const [store] = (await merchants.storeEnterList()).data!
  // Of the cart lines with status 1, the first is ordered and the others stay for
  // `cartUpdateCheck`: ids 4, 5 and 6 give `bought` 4 and `cartIds` [5, 6].
  const [bought, ...cartIds] = (await cart.cartList(1, 10)).data.data.flatMap(([, lines]) => lines).filter(({ status }) => status === 1).map(({ cartId }) => cartId)
  const { addressId: userAddressId } = (await addressList({ page: 1, size: 1 })).data.records[0]
  const [{ productId, totalAmount, scorePrice, shippingFee }] = (await order.orderCartOrder([String(bought)], String(userAddressId))).data
  // The order repeats the amounts just quoted for the same cart line. It stays unpaid for the
  // refusal at the end.
  const [{ orderId: unpaid }] = (await order.orderorderBatch({ ids: [String(bought)], userAddressId, orderSource: 'web', totalAmount, scorePrice, shippingFee }, [productId])).data
  const paid = (await order.orderList({ pageNum: 1, pageSize: 10 }, 3)).content![0].orderId
  const picture = 'data:image/png;base64,iVBORw0KGgo='
  const shares: number[] = []
  const partner = { areaCode: '+86', telephone: 'KM300002', password: 'abcd1234', code: '', cid: 'H5', deviceId: '', deviceBrand: '', deviceModel: '' }

  // Each call is wrapped in a function, so nothing is sent before the loop reaches it. The order
  // matters: the room is joined by `addAudience` before the message and left by `deleteAudience`
  // after it. Without an `answer`, a case only has to succeed.
  const cases: [name: string, asks: () => Promise<unknown>, answer?: unknown][] = [
    ['permissionFriend', account.permissionFriend, [{ targetId: 2, type: 1 }]],
    ['entering', () => message.entering(2)],
    ['upLoads', () => message.upLoads('chat-space', 'a.png', new Blob(['a']), share => shares.push(share)), { name: 'a.png' }],
    ['upLoad', () => message.upLoad('chat-space', 'b.png', picture), { name: 'b.png' }],
    ['uploadFile', () => message.uploadFile('chat-space', 'c.png', picture, share => shares.push(share)), { name: 'c.png' }],
    ['addAudience', () => live.addAudience(1)],
    ['userOrRoomHeartbeat', () => live.userOrRoomHeartbeat(1)],
    ['userSendRoomMessage', () => live.userSendRoomMessage(1, '大家好')],
    ['forbidReview', () => live.forbidReview(1, 2)],
    ['deleteAudience', () => live.deleteAudience(1)],
    ['getRtmpUrl', live.getRtmpUrl, expect.stringMatching(/^rtmp:.+\/1$/)],
    ['getTestUser', live.getTestUser, { name: expect.any(String) }],
    ['getUserVipByUid', () => live.getUserVipByUid(1), { flag: true }],
    ['cartUpdateCheck', () => cart.cartUpdateCheck({ cartIds, checked: true })],
    ['orderPayNotify', () => orderPayNotify(paid)],
    ['shopDetail', () => product.shopDetail(1), { shopId: 1 }],
    ['userDetail', seller.userDetail, { userId: 1 }],
    ['getKvtStoreQc', () => merchants.getKvtStoreQc(store.id), { storeName: store.storeName }],
    ['getOrderDetailVision', async () => ({ data: await trains.getOrderDetailVision('T1') }), { orderNo: 'T1' }],
    ['getNames', () => users.getNames([1, 2]), [{ id: 1, name: user.name }, { id: 2 }]],
    ['isUserCustomer', () => users.isUserCustomer(1), false],
    ['reportUser', () => users.reportUser(2, '冒充他人')],
    ['aliVerifyCaptcha', () => users.aliVerifyCaptcha(captchaVerifyParam)],
    ['findCollect', () => note.findCollect(favourite.id), favourite],
    ['qvAuthLogin', () => login.qvAuthLogin(partner), { name: '温言' }],
  ]
  const answers: [string, unknown][] = []
  for (const [name, asks, answer] of cases) {
    // A rejection becomes the answer, so the other cases still run and the final comparison shows
    // the error message beside the name of the case.
    const data = await asks().then(reply => answer === undefined ? 'done' : (reply as { data: unknown }).data, (error: Error) => error.message)
    answers.push([name, data])
  }
  // Objects may have more fields than expected, but arrays must have the same length. The default
  // 'done' replaces only a missing answer, so the `false` of `isUserCustomer` is really compared.
  expect(answers).toMatchObject(cases.map(([name, , answer = 'done']) => [name, answer]))
  expect(shares.at(-1)).toBe(1)

  // A payment reported by the app isn't accepted as paid.
  await expect(orderPayNotify(unpaid)).rejects.toThrow('订单尚未支付')
  // The rejection alone wouldn't show that the order was left unchanged.
  expect((await order.orderDetail(unpaid)).data.orderStatus).toBe(SHOP_ORDER_STATUS.unpaid)
  // Another user's requests for the same live room, favourite, store and cart are refused.
  const stranger = server.phone((await phone.post('/dev/signIn', { userId: 3 })).data.token)
  await stranger.enterShop()
  // Entries with a body are posted, the others fetched. An empty message would mean success; the
  // path is compared too, so that a failure names its request.
  for (const [path, body] of [['/imUserInfo/forbidReview?roomId=1&userId=2'], [`/note/${favourite.id}`], [`/kvt/getKvtStoreQc?storeId=${store.id}`], ['/shop/api/cart/cart/updateCheck', { cartIds, checked: false }]] as const)
    expect([path, (await (body ? stranger.post(path, body) : stranger.get(path))).message]).not.toEqual([path, ''])
  device.stopMessaging()
})
