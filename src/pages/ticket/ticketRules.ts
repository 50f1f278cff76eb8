/*
 * Holds the Chinese help texts on buying, refunding and changing tickets as constant data: topics
 * contain titled sections, and sections contain finished sentences. The placeholders are filled in
 * once, when the module loads, so a changed constant in the imported rules changes each sentence
 * that uses it. Figures typed directly into a sentence, such as the ages 6 and 14 for child
 * tickets, follow no constant and have to be edited here.
 */
import { CHANGE_RULES_TEXT, formatRefundFeeRate, MAX_PASSENGERS, MAX_PASSENGERS_CHOOSING_SEATS, MIN_REFUND_FEE, PAY_MINUTES, REFUND_FEES, SALE_DAYS, SERVICE_FEE, SPRING_FESTIVAL, SPRING_FESTIVAL_TEXT } from '@/wire/trainTicketRules'

export interface RuleSection {
  title: string
  /**
   * Each string is a complete statement with its numbers already inserted. Statements on one
   * subject are separate entries, such as the payment deadline and the refund of money that
   * arrives after it.
   */
  lines: readonly string[]
}

export interface RuleTopic {
  name: string
  /**
   * The array order is the reading order: the refund topic goes from when a refund is possible to
   * the fee, and then to how the money is returned.
   */
  notes: readonly RuleSection[]
}

/**
 * One sentence per fee step, in the order of `REFUND_FEES`. It has to stand above `RULE_TOPICS`,
 * which spreads it while the module loads; further down, the constant would not be initialised yet
 * and the import would throw. The sentence about the minimum fee is added there, after these.
 */
const feeLines = REFUND_FEES.map(({ text, share }) => `距发车${text}：${formatRefundFeeRate(share)}`)

/**
 * The rules for buying, changing and refunding tickets. Limits and fees come from the constants that the app applies.
 */
export const RULE_TOPICS: readonly RuleTopic[] = [
  {
    name: '出票时间',
    notes: [
      { title: '购买多久以后的车票', lines: [`可以购买含今天在内${SALE_DAYS}天的车票。列车发车后停止售票。`] },
      { title: '占座', lines: ['提交订单后，系统先为您占座，通常只需几秒。占座没有成功的，订单自动关闭，不收取费用，使用的优惠券退还给您。'] },
      { title: '支付', lines: [`占座成功后，请在${PAY_MINUTES}分钟内付款。超过时间未付款的，订单自动取消，座位释放，优惠券退还。`, '订单取消后才到账的款项，原路退回。'] },
      { title: '出票', lines: ['付款后立即出票。订单显示“出票成功”后，即可凭证件乘车。', '未能出票的，票款和服务费全额原路退回，优惠券退还。'] },
    ],
  },
  {
    name: '退票说明',
    notes: [
      { title: '什么时候可以退票', lines: ['出票成功后、列车发车前，可以在订单中申请退票。发车后请到车站窗口办理。', '同一订单有多位乘客的，可以只退其中几位的车票。往返订单的去程和返程可以分别退票。'] },
      { title: '退票手续费', lines: [...feeLines, `手续费不足${MIN_REFUND_FEE}元的，按${MIN_REFUND_FEE}元收取。手续费按申请退票的时间计算。`] },
      { title: '春运期间', lines: [`改签到春运期间（${SPRING_FESTIVAL_TEXT}）的车票，改签后退票的，收取${formatRefundFeeRate(SPRING_FESTIVAL.share)}的手续费。`] },
      { title: '退款', lines: ['票款扣除手续费后，原路退回您的付款账户。', '服务费不予退还。使用代金券的订单，代金券抵减的部分不退款，代金券不再退还。', '改签时补过差价的，差价和原票款分别原路退回。'] },
    ],
  },
  {
    name: '改签说明',
    notes: [
      { title: '可以改签什么', lines: ['出票成功后、列车发车前，可以更改日期、车次、席别和到达站。出发地和乘车人不能更改。', CHANGE_RULES_TEXT] },
      { title: '怎样改签', lines: ['选择新的车次后，系统先为您占座。占座成功后，请在订单中确认改签。', `需要补差价的，请在${PAY_MINUTES}分钟内付款；超过时间的，改签自动取消，原车票仍然有效。`] },
      { title: '差价', lines: ['新票价高于原票价的，补足差价；低于原票价的，改签成功后差额原路退回。改签不收取手续费和服务费，不能使用优惠券。'] },
      { title: '改签失败', lines: ['余票不足或未能出票的，原车票仍然有效，已付的差价原路退回。'] },
    ],
  },
  {
    name: '学生票说明',
    notes: [
      { title: '谁可以购买', lines: ['在国家承认学历的学校就读、家庭居住地与学校不在同一城市的学生，凭附有优惠卡的学生证购买，每学年可以乘坐四次单程。'] },
      { title: '在哪里购买', lines: ['学生票需要核验优惠资质，目前请在12306客户端或车站窗口购买。本应用为成人乘客订票。'] },
      { title: '乘车', lines: ['乘车时请携带购票时使用的身份证件和学生证。没有通过资质核验的，需要补足全价票的差额。'] },
    ],
  },
  {
    name: '儿童票说明',
    notes: [
      { title: '年龄', lines: ['年满6周岁且未满14周岁的儿童，购买儿童优惠票。年满14周岁的，购买全价票。', '每位成年乘客可以免费携带一名未满6周岁的儿童，该儿童不单独占用座位。超过一名的，其余儿童购买儿童优惠票。'] },
      { title: '同行', lines: ['儿童乘车应由成年人陪同，并与同行成人乘坐同一车次。'] },
      { title: '在哪里购买', lines: ['儿童票目前请在12306客户端或车站窗口购买。本应用为成人乘客订票。'] },
    ],
  },
  {
    name: '电子客票',
    notes: [
      { title: '进站乘车', lines: ['车票是电子客票，无需取票。请持购票时使用的有效身份证件原件，刷证或经人工通道进出站。', '检票口和座位显示在订单中。检票口可能临时调整，请以车站公告为准。'] },
      { title: '报销', lines: ['需要报销的，请在12306客户端开具票款的电子发票。服务费的发票请通过“意见反馈”联系我们。'] },
      { title: '证件遗失', lines: ['身份证件遗失的，可以在12306客户端申请临时乘车身份证明，或到车站公安制证口办理。'] },
    ],
  },
  {
    name: '其他说明',
    notes: [
      { title: '人数和选座', lines: [`每个订单最多${MAX_PASSENGERS}位乘客。${MAX_PASSENGERS_CHOOSING_SEATS}位以内可以选座，超过${MAX_PASSENGERS_CHOOSING_SEATS}位时由系统分配座位。`, '所选的座位或铺位无票时，系统为您安排同一席别的其他位置。'] },
      { title: '服务费', lines: [`服务费每张车票${SERVICE_FEE}元，往返按两张计算。您也可以在12306客户端或车站购票，那里不收取这项费用。`] },
      { title: '优惠券', lines: ['代金券抵减票款，服务券抵减服务费，每个订单各可使用一张。抵减后的金额不低于0元。'] },
      { title: '重复购票', lines: ['同一位乘客在同一车次只能有一张有效车票。'] },
      { title: '12306账号', lines: ['订票使用您本人的12306账号。添加乘客时，12306可能要求乘客本人的手机发送一条校验短信。'] },
    ],
  },
]
