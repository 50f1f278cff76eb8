import { existsSync } from 'node:fs'
import { fileOf } from '../src/frame/stack/fileOf'
import routes from '../src/wire/routes.json' with { type: 'json' }

/** Who looks at the pages: a user of the seeded world whose app is full */
export const REGULAR = 1

/** Where they are */
export const HERE = { latitude: 30.2766, longitude: 120.1506 }

/** How a page has to look good: on a phone of today, on the smallest one, and there also for who needs large type */
export const FORMS = {
  normal: { width: 390, height: 844, type: 'page_font_size' },
  small: { width: 320, height: 568, type: 'page_font_size' },
  large: { width: 320, height: 568, type: 'page_font_size_max_plus_pro_x' },
}

/** A train as a list hands it on */
const TRAIN = {
  trainNo: '1d0200',
  trainCode: 'G4120',
  fromTime: '06:11',
  toTime: '10:41',
  fromStation: '上海虹桥',
  toStation: '北京南',
  beginStation: '温州南',
  endStation: '北京南',
  runTime: '04:30',
  arrive_days: 0,
  fromDateTime: '2027-12-01 06:11:00',
  toDateTime: '2027-12-01 10:41:00',
  isSupportChooseSeat: true,
  isSupportChooseSleeper: false,
  Seats: [['二等座', 4, 55.5, 21], ['一等座', 3, 922.5, 20], ['商务座', 1, 1845, 0]].map(([seatTypeName, seatType, ticketPrice, leftTicketNum]) => ({ seatTypeName, seatType, ticketPrice, leftTicketNum, trainsType: 1 })),
}
const inAddress = (record: object) => encodeURIComponent(JSON.stringify(record))
const INFOS = inAddress({ ...TRAIN, postTime: '2027-12-01' })
const TRIP = inAddress({ startDate: '2027-12-01', endDate: '2027-12-03', comeItem: TRAIN, backItem: { ...TRAIN, fromStation: '北京南', toStation: '上海虹桥' }, startTitle: '12月01日 周三', endTitle: '12月03日 周五' })

/** An entry of a log, as its list hands it to its page */
const bill = (entry: object) => encodeURIComponent(JSON.stringify(entry))

/**
 * What pages are opened with that need to know something; each way counts as a page of its own, and
 * those without any are part of something longer, such as a call: an address can't open them.
 * Ids are those of the seeded world, ORIGIN is the address of its server.
 */
const QUERIES: Record<string, string[]> = {
  'pages/album/detail': ['aid=1'],
  'pages/album/details': ['id=1&type=comment', 'id=1'],
  'pages/album/index': ['', 'uid=1', 'uid=2'],
  'pages/album/selectPersonnel': ['type=groupCreate&navTitle=创建群聊'],
  'pages/aliyun_web/aliyun_web': ['id=1'],
  // It stands above the page that asks for money.
  'pages/choose_payment/choose_payment': [],
  'pages/complaint/complaint_add': ['id=2&type_id=100'],
  'pages/complaint/index': ['id=2'],
  'pages/auth/kvt_password': [],
  'pages/member/user_notes': [],
  'pages/turntable/tip_box': [],
  'pages/turntable/progress': [],
  'pages/turntable/success': [],
  'pages/turntable/success_share': [],
  'pages/live/success_popup': [],
  'pages/follow_us/follow_us_uqrcode': [],
  'pages/live/live_broadcast_preview': ['uid=6'],
  'pages/live_center/carry': ['money=12.5&type=gf'],
  'pages/live_center/remove_manage': ['type=manage', 'type=blacklist'],
  'pages/auth/uso_emergencial': [],
  'pages/dialog/atUser': ['id=1'],
  'pages/dialog/index': ['id=2&action=0', 'id=1&action=3'],
  'pages/dialog/share': ['mid=1'],
  'pages/dialog/fileDownload': ['file=a.pdf&name=季度报告.pdf&size=2048'],
  'pages/dialog/fileDownload_A': ['file=a.pdf&name=季度报告.pdf&size=2048'],
  // They play what another page hands over, or ask over it.
  'pages/dialog/video/video': ['url=ORIGIN%2Ffile%2Falbum%2Fsea.mp4'],
  'pages/dynamics/comment': ['id=20&comment_num=3'],
  'pages/dynamics/delete_box': [''],
  'pages/dynamics/parameter_list': ['uid=1&type=1', 'uid=2&type=2'],
  'pages/dynamics/user_dynamics': ['uid=2&momentId=22&total=8&menu=0'],
  'pages/friend/apply': ['uid=30'],
  'pages/gongfen_mall/detail': ['couponId=1', 'couponId=5', 'couponId=1&type=1'],
  'pages/gongfen_mall/recharge_completed': ['type=success&navtitle=兑换'],
  'pages/gongfen_mall/record_detail': [`item=${bill({ businessName: '火车票5元代金券', status: 0, payGf: '20.20', payState: 0, createTime: '2027-01-02 09:30:00', orderSn: '20270102093000' })}`],
  'pages/gongfen_mall/transaction_detail': [`item=${bill({ businessName: '年度会员', payType: 'alipay', type: 2, tradeAmount: '99.00', orderType: 4, mvrxOrderNo: '20270102093000', createTime: '2027-01-02 09:30:00' })}`],
  'pages/group/detail': ['gid=2', 'gid=3'],
  'pages/group/group_members': ['gid=3', 'gid=2&state=delete'],
  'pages/group/manage': ['gid=2'],
  'pages/group/manageList': ['gid=2'],
  'pages/group/origin': ['', 'departmentId=1'],
  'pages/group/robotCreate': ['gid=1'],
  'pages/group/robotDetail': ['gid=1&rid=1'],
  'pages/group/robotList': ['gid=1'],
  'pages/map/index': ['longitude=120.1551&latitude=30.2741&name=安和书店'],
  'pages/map/see_map': ['longitude=120.1551&latitude=30.2741&name=安和书店&address=青湖巷517号'],
  'pages/member/emoticonsDetail': ['id=2'],
  // Leads back at once.
  'pages/member/group': [],
  'pages/member/groupHis': ['id=1'],
  'pages/member/permission': ['id=2'],
  'pages/member/personalHisSearch': ['id=2'],
  'pages/member/user_data_setting': ['id=2&isFri=true', 'id=30&isFri=false', 'id=system'],
  'pages/member/agreement': ['type=privacy', 'type=trainTicketService', 'type=greenPoints', 'type=EDI'],
  'pages/member/real_name_add': ['flag=0&isLive=true'],
  // It only says that there is nothing yet, and goes.
  'pages/member/scancode': [],
  'pages/member/user_info': ['uid=2', 'uid=30'],
  'pages/member/user_remarks': ['type=add_friend&uid=31&name=慧敏'],
  'pages/merchant/evaluate': ['id=2&title=安和书店'],
  'pages/merchant/findings_of_audit': ['id=0&type=0', 'id=0&type=2'],
  'pages/merchant/join_in': ['', 'id=1'],
  'pages/merchant/offline_merchant_details': ['id=1&distance=0.35', 'id=99999'],
  'pages/officialAccount/about': ['id=2', 'id=3'],
  'pages/officialAccount/index': ['id=2&action=200'],
  // Rooms that the server plays
  'pages/live/live_room': ['id=6'],
  'pages/live/live_swiper_room': ['id=6&type=0'],
  'pages/live/voice_room': ['id=4'],
  'pages/live/encryption': ['type=found'],
  'pages/live/live_anchor_end': [`data=${encodeURIComponent('{"startRoomTime":1798800300000,"endRoomTime":1798806000000,"gainDiamond":1314,"increaseFans":12,"audienceNum":208,"watchFansNum":66,"giveGiftUserNum":9,"likeNum":5200}')}`],
  'pages/live/live_end': ['id=6'],
  'pages/live/maskPage': ['id=6&type=0'],
  'pages/live/password': ['id=6&type=0'],
  // Products, orders and lines of the cart of the seeded buyer
  'pages/live_goods/address_info': ['', 'id=1'],
  'pages/live_goods/apply_service': ['orderId=3'],
  'pages/live_goods/apply_service_detail': ['orderId=3&type=1', 'orderId=3&type=2'],
  'pages/live_goods/checkstand': [],
  'pages/live_goods/confirm_order': ['orderId=2'],
  'pages/live_goods/evaluate': ['orderId=1'],
  'pages/live_goods/evaluate_list': ['productId=1'],
  'pages/live_goods/goods_detail': ['productId=1', 'productId=3&type=panel'],
  'pages/live_goods/goods_search': ['', 'search=连衣裙'],
  'pages/live_goods/order_detail': ['orderId=1', 'orderId=2', 'orderId=3', 'type=confirm&orderId=1&skuId=101&num=3&userAddressId=1', 'type=cart&ids=1,2&userAddressId=1'],
  'pages/live_goods/order_list': ['', 'type=afterSale'],
  'pages/live_goods/parameter_popup': ['productId=1&type=parameter', 'productId=1&type=expressage', 'productId=1&type=service'],
  'pages/live_goods/purchase_popup': ['productId=1', 'productId=30'],
  'pages/live_goods/put_away_map': ['orderId=2'],
  'pages/live_goods/refund_detail': ['orderId=3'],
  'pages/live_goods/review_merchant': ['', 'status=2&applyId=1&tipsText=证件照片不清晰'],
  'pages/live_goods/shop_detail': ['shopId=1'],
  // These stand only as long as a call or a meeting.
  'pages/livekit/metting': [],
  'pages/member/webView': ['url=ORIGIN%2Fsite%2Fnews'],
  // These stand only as long as a call.
  'pages/rtc/group': [],
  'pages/rtc/index': [],
  'pages/rtc/invite': ['type=voices&id=1'],
  'pages/people_nearby/say_hello': ['userKey=1&gender=0'],
  'pages/red_envelope/rob_details': [],
  'pages/red_envelope/send_out': ['id=1&action=3'],
  'pages/search/chat_calendar': ['id=2&type=2'],
  'pages/search/chat_content': ['id=1&type=1'],
  'pages/search/chat_person': ['id=1'],
  'pages/search/chat_persons': ['id=1&uid=2&name=陈雨'],
  'pages/search/chat_type': ['id=2&type=2&format=5'],
  'pages/search/queryIndex': ['type=4&queryValue=的'],
  'pages/share/index': ['type=0&id=1', 'type=1&id=2'],
  'pages/share/live': ['id=6&audience=12'],
  'pages/ticket/buyKnow': ['', 'type=1', 'type=2'],
  'pages/ticket/code': ['code=999123'],
  'pages/ticket/detail': ['orderNo=T1'],
  'pages/ticket/detailReturn': ['orderNo=T3'],
  // Whom it edits is handed over.
  'pages/ticket/editUser': [],
  'pages/ticket/index': ['', 'CouponType=2'],
  'pages/ticket/list': ['start=上海&end=北京&isTrain=true'],
  'pages/ticket/newDetail': ['orderNo=T2'],
  'pages/ticket/order': [`infos=${INFOS}`],
  'pages/ticket/orderReBook': [`infos=${INFOS}&orderNo=T1&passengerId=1`],
  'pages/ticket/order_return': [`info=${TRIP}`],
  'pages/ticket/rebook': ['orderNo=T1&passengerId=1'],
  'pages/ticket/refund': ['type=1&orderNo=T1&passengerId=1'],
  'pages/ticket/returnList': ['start=上海&end=北京&isTrain=false'],
  'pages/ticket/users': ['type=home', 'type=order'],
  // Who plays himself is led on to the wheel at once; whoever helps reads first what came of it.
  'pages/turntable/index': ['recordId=99&userId=2'],
  'pages/vip/recharge_completed': ['type=success', 'type=fail'],
  'pages/web/index': ['url=ORIGIN%2Fstatic%2Fwallpaper.svg'],
}

/** Pages for people without a sign-in */
const isForStrangers = (path: string) => path.startsWith('pages/auth/') || path.startsWith('pages/aliyun_web/')

export interface BuiltPage {
  path: string
  query: string
  /** Both, as they stand in the address bar */
  address: string
  title: string
  isTab: boolean
  /** The step back asks first: one gets out by a tab. */
  asksFirst: boolean
  forStrangers: boolean
}

const ROOMS = ['pages/live/live_room', 'pages/live/live_swiper_room', 'pages/live/voice_room']

const isBuilt = (path: string) => existsSync(`src/${fileOf(path)}`)

/** Those that still open a plain page */
export const plainRoutes = () => routes.filter(({ path }) => !isBuilt(path))

/** Every page that is more than a plain one with its title, and that an address opens */
export function builtPages(): BuiltPage[] {
  return routes
    .filter(({ path }) => isBuilt(path))
    .flatMap(({ path, title, tab }) => (QUERIES[path] ?? ['']).map(query => ({
      path,
      query,
      address: path + (query && `?${query}`),
      title: title || path,
      isTab: tab !== undefined,
      asksFirst: ROOMS.includes(path),
      forStrangers: isForStrangers(path),
    })))
}
