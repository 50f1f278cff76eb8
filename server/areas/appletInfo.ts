/*
 * Tells the app the address of a mini program's page and serves that page, which is built from one
 * HTML template. Both endpoints check the id against the table of events, so an address is given
 * out only for a program that has an entry there. The page receives the program's name and buttons
 * as JSON; the data in the events is fixed and the same for each user.
 */
import type { FastifyReply } from 'fastify'
import type { Routes } from '../kernel'
import type { AppletInfo } from '@/wire/appletInfo'
import { readFileSync } from 'node:fs'
import { MINI_PROGRAM_NAMES, MINI_PROGRAMS } from '@/common/miniPrograms'
import { originOf } from '../files/urls'
import { Refusal } from '../refusal'

/**
 * A button whose event carries no data leaves out the third element, as `CLOSE` does.
 */
type Event = [label: string, name: string, data?: object]

const CLOSE: Event = ['关闭小程序', 'delMiniProgram']
/**
 * Spread into two events of the same program, the chat with the seller and the sharing, so both
 * describe one item. Its price matches the 680 of the payment button.
 */
const BIKE = { coverImage: '/file/shop/drawn-hills-3.png', description: '九成新的山地车，可自提', price: '680.00', chatId: 2, chatName: '林晓峰' }
const LIBRARY = { id: 1, type: 1, name: '乡村图书角', title: '为山里的孩子建一个图书角', coverImgPath: '/file/shop/drawn-hills-5.png' }
const LODGE = {
  id: 1,
  cityName: '杭州',
  hotelID: 101,
  img: '/file/shop/drawn-sea-2.png',
  hotelName: '湖畔小院',
  score: 4.8,
  address: '西湖区青湖巷17号',
  service: [{ name: '免费停车' }, { name: '含早餐' }],
}
const CUP = { id: 1, goodsId: 12, typeId: 3, coverImage: '/file/shop/drawn-sea-7.png', description: '保温杯', address: '杭州' }

/** The buttons on the page of each mini program, with the event that each sends to the app */
const EVENTS: Record<string, Event[]> = {
  [MINI_PROGRAMS.charity]: [['分享项目', 'share', LIBRARY], CLOSE],
  [MINI_PROGRAMS.wheel]: [['邀请助力', 'share', { recordId: 1, userId: 1, targetScore: 50 }], CLOSE],
  [MINI_PROGRAMS.sisterPlatform]: [['注册完成', 'register'], ['完成任务', 'receiveTaskCallHost'], CLOSE],
  [MINI_PROGRAMS.hotel]: [
    ['支付 ￥368', 'pay', { payAmount: 368, orderNo: 'H20270101' }],
    ['兑换优惠券', 'voucher'],
    ['使用优惠券', 'useVoucher', { type: 1 }],
    ['管理银行卡', 'manageBank', { type: 'payment' }],
    ['分享酒店', 'share', LODGE],
    CLOSE,
  ],
  [MINI_PROGRAMS.further]: [],
  [MINI_PROGRAMS.idleGoods]: [
    ['支付 ￥680', 'pay', { finalPrice: 680, orderNo: 'L20270101' }],
    ['联系卖家', 'chat', { type: 1, ...BIKE }],
    ['提现 ￥50', 'withdrawal', { money: 50 }],
    ['分享物品', 'share', { id: 1, goodsId: 1, icon: '/file/user-icon/2', userName: '林晓峰', address: '杭州', ...BIKE }],
    CLOSE,
  ],
  [MINI_PROGRAMS.pointsMall]: [['分享商品', 'share', CUP]],
}

/**
 * Returns the id so that the check fits inside an expression. `Object.hasOwn` matters because a
 * plain lookup of `constructor` would find an inherited property and pass. A program with an empty
 * list of buttons is accepted.
 */
function ensureProgram(id: string): string {
  if (!Object.hasOwn(EVENTS, id))
    throw new Refusal('该服务不存在')
  return id
}

/**
 * Expects an id that `ensureProgram` has accepted.
 */
function createProgramPage(id: string): string {
  const pageData = JSON.stringify({ name: MINI_PROGRAM_NAMES[id], events: EVENTS[id] })
  // The text passed to `split` must match the template exactly, or the page goes out without its
  // data. `join` inserts the JSON literally, whereas a replacement string for `replace` would give
  // sequences such as `$&` a special meaning. The template is read anew for each page, so edits to
  // it take effect without a restart.
  return readFileSync(new URL('../sites/program.html', import.meta.url), 'utf8').split('/* what the server puts here */ null').join(pageData)
}

/** Serves a simple page in place of each mini program of another company. It sends the same events to the app. */
export function simulatedMiniProgramPageRoutes(route: Routes) {
  route.get('/appletInfo/getAppletInfo', (request): AppletInfo => ({ version: 1, appletPath: `${originOf(request)}/applet/${ensureProgram(request.fields.text('appId'))}` }))
  // The header allows scripts on pages of other origins to read this page.
  route.open.get('/applet/:id', ({ fields, reply }): FastifyReply =>
    reply.type('text/html; charset=utf-8').header('access-control-allow-origin', '*').send(createProgramPage(ensureProgram(fields.text('id')))))
}
