import { existsSync } from 'node:fs'
import { pageFileOf } from '../src/frame/stack/pageFile'
import routes from '../src/wire/routes.json' with { type: 'json' }

/** The id of a user in the test data who has some of everything: chats, orders, favourites … */
export const SEEDED_USER_ID = 1

/** The position of the simulated phone */
export const USER_POSITION = { latitude: 30.2766, longitude: 120.1506 }

/** The screen sizes for which pages are checked: a current phone, the smallest one, and that one with a large font */
export const DISPLAY_MODES = {
  normal: { width: 390, height: 844, type: 'page_font_size' },
  small: { width: 320, height: 568, type: 'page_font_size' },
  large: { width: 320, height: 568, type: 'page_font_size_max_plus_pro_x' },
}

/** A train in the format that the train list passes to the next page */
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
const toQueryValue = (record: object) => encodeURIComponent(JSON.stringify(record))
const TRAIN_INFO = toQueryValue({ ...TRAIN, postTime: '2027-12-01' })
const TRIP = toQueryValue({ startDate: '2027-12-01', endDate: '2027-12-03', comeItem: TRAIN, backItem: { ...TRAIN, fromStation: '北京南', toStation: '上海虹桥' }, startTitle: '12月01日 周三', endTitle: '12月03日 周五' })

/** Formats an entry of the points or money log as the log passes it to the page with its details. */
const logEntryQuery = (entry: object) => encodeURIComponent(JSON.stringify(entry))

/**
 * Query parameters for pages that need some. Each entry is checked like a page of its own; pages with an empty list can't
 * be opened by their address, for example because they belong to a call. Ids refer to the test data, and ORIGIN is
 * replaced by the server's address.
 */
const QUERIES: Record<string, string[]> = {
  'pages/album/detail': ['aid=1'],
  'pages/album/details': ['id=1&type=comment', 'id=1'],
  'pages/album/index': ['', 'uid=1', 'uid=2'],
  'pages/album/selectPersonnel': ['type=groupCreate&navTitle=创建群聊'],
  'pages/aliyun_web/aliyun_web': ['id=1'],
  // The payment sheet opens only above the page that requests a payment.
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
  // The video player needs the URL of a video.
  'pages/dialog/video/video': ['url=ORIGIN%2Ffile%2Falbum%2Fsea.mp4'],
  'pages/dynamics/comment': ['id=20&comment_num=3'],
  'pages/dynamics/delete_box': [''],
  'pages/dynamics/parameter_list': ['uid=1&type=1', 'uid=2&type=2'],
  'pages/dynamics/user_dynamics': ['uid=2&momentId=22&total=8&menu=0'],
  'pages/friend/apply': ['uid=30'],
  'pages/gongfen_mall/detail': ['couponId=1', 'couponId=5', 'couponId=1&type=1'],
  'pages/gongfen_mall/recharge_completed': ['type=success&navtitle=兑换'],
  'pages/gongfen_mall/record_detail': [`item=${logEntryQuery({ businessName: '火车票5元代金券', status: 0, payGf: '20.20', payState: 0, createTime: '2027-01-02 09:30:00', orderSn: '20270102093000' })}`],
  'pages/gongfen_mall/transaction_detail': [`item=${logEntryQuery({ businessName: '年度会员', payType: 'alipay', type: 2, tradeAmount: '99.00', orderType: 4, mvrxOrderNo: '20270102093000', createTime: '2027-01-02 09:30:00' })}`],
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
  // The page with the user's groups hasn't been built yet: it displays a toast, then closes.
  'pages/member/group': [],
  'pages/member/groupHis': ['id=1'],
  'pages/member/permission': ['id=2'],
  'pages/member/personalHisSearch': ['id=2'],
  'pages/member/user_data_setting': ['id=2&isFri=true', 'id=30&isFri=false', 'id=system'],
  'pages/member/agreement': ['type=privacy', 'type=trainTicketService', 'type=greenPoints', 'type=EDI'],
  'pages/member/real_name_add': ['flag=0&isLive=true'],
  // The page for a scanned code displays only a toast, then closes.
  'pages/member/scancode': [],
  'pages/member/user_info': ['uid=2', 'uid=30'],
  'pages/member/user_remarks': ['type=add_friend&uid=31&name=慧敏'],
  'pages/merchant/evaluate': ['id=2&title=安和书店'],
  'pages/merchant/findings_of_audit': ['id=0&type=0', 'id=0&type=2'],
  'pages/merchant/join_in': ['', 'id=1'],
  'pages/merchant/offline_merchant_details': ['id=1&distance=0.35', 'id=99999'],
  'pages/officialAccount/about': ['id=2', 'id=3'],
  'pages/officialAccount/index': ['id=2&action=200'],
  // Live rooms simulated by the local server
  'pages/live/live_room': ['id=6'],
  'pages/live/live_swiper_room': ['id=6&type=0'],
  'pages/live/voice_room': ['id=4'],
  'pages/live/encryption': ['type=found'],
  'pages/live/live_anchor_end': [`data=${encodeURIComponent('{"startRoomTime":1798800300000,"endRoomTime":1798806000000,"gainDiamond":1314,"increaseFans":12,"audienceNum":208,"watchFansNum":66,"giveGiftUserNum":9,"likeNum":5200}')}`],
  'pages/live/live_end': ['id=6'],
  'pages/live/maskPage': ['id=6&type=0'],
  'pages/live/password': ['id=6&type=0'],
  // Products, orders and cart items in the test data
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
  // The meeting page exists only during a meeting.
  'pages/livekit/metting': [],
  'pages/member/webView': ['url=ORIGIN%2Fsite%2Fnews'],
  // The pages of audio and video calls exist only during a call.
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
  // The page for editing a passenger gets the passenger from the previous page. Its address alone opens it empty.
  'pages/ticket/editUser': [],
  'pages/ticket/index': ['', 'CouponType=2'],
  'pages/ticket/list': ['start=上海&end=北京&isTrain=true'],
  'pages/ticket/newDetail': ['orderNo=T2'],
  'pages/ticket/order': [`infos=${TRAIN_INFO}`],
  'pages/ticket/orderReBook': [`infos=${TRAIN_INFO}&orderNo=T1&passengerId=1`],
  'pages/ticket/order_return': [`info=${TRIP}`],
  'pages/ticket/rebook': ['orderNo=T1&passengerId=1'],
  'pages/ticket/refund': ['type=1&orderNo=T1&passengerId=1'],
  'pages/ticket/returnList': ['start=上海&end=北京&isTrain=false'],
  'pages/ticket/users': ['type=home', 'type=order'],
  // Without a friend's id, the start page of the prize wheel immediately opens the user's own wheel.
  'pages/turntable/index': ['recordId=99&userId=2'],
  'pages/vip/recharge_completed': ['type=success', 'type=fail'],
  'pages/web/index': ['url=ORIGIN%2Fstatic%2Fwallpaper.svg'],
}

/** Whether a page is for signed-out users */
const isWithoutSignIn = (path: string) => path.startsWith('pages/auth/') || path.startsWith('pages/aliyun_web/')

export interface PageToOpen {
  path: string
  query: string
  /** Path and query, as in the address bar */
  address: string
  title: string
  isTab: boolean
  /** Whether going back opens a confirmation, so that tests leave the page through a tab instead */
  confirmsLeaving: boolean
  withoutSignIn: boolean
}

const LIVE_ROOM_PAGES = ['pages/live/live_room', 'pages/live/live_swiper_room', 'pages/live/voice_room']

const hasOwnPage = (path: string) => existsSync(`src/${pageFileOf(path)}`)

/** Returns the routes without a page of their own. They open an empty page with a title. */
export const routesWithoutPage = () => routes.filter(({ path }) => !hasOwnPage(path))

/** Returns all pages that can be opened by their address, once for each of their `QUERIES`. */
export function listPages(): PageToOpen[] {
  return routes
    .filter(({ path }) => hasOwnPage(path))
    .flatMap(({ path, title, tab }) => (QUERIES[path] ?? ['']).map(query => ({
      path,
      query,
      address: path + (query && `?${query}`),
      title: title || path,
      isTab: tab !== undefined,
      confirmsLeaving: LIVE_ROOM_PAGES.includes(path),
      withoutSignIn: isWithoutSignIn(path),
    })))
}
