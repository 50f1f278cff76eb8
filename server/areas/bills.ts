/*
 * Returns the user's points log and money log in pages that are grouped by month. Each endpoint
 * passes its log, the request's fields and a function that converts one entry to the same helper,
 * so the two differ only in their source and in the names of the fields.
 */
import type { Routes } from '../kernel'
import type { LogMonth, MoneyLogEntry, PointsLogEntry } from '@/wire/bank'
import { formatChinaTime } from '@/common/time/china'
import { POINTS_PAID, POINTS_SPENT } from '@/wire/bank'
import { groupLogPageByMonth } from '../bank/monthlyLogPage'
import { moneyLogOf } from '../bank/payments'
import { pointsLogOf } from '../bank/points'

export function moneyAndPointsLogRoutes(route: Routes) {
  // The sign of the sum moves into `status`: -30 becomes `POINTS_SPENT` with 30, while 30 becomes
  // status 1 with 30.
  route.get('/gfLog/getGfLogList', ({ actor, fields }): { content: LogMonth<PointsLogEntry>[] } => ({
    content: groupLogPageByMonth(pointsLogOf(actor.id), fields, ({ id, title, sum, time, order }) => ({
      id,
      businessName: title,
      status: sum.startsWith('-') ? POINTS_SPENT : 1,
      payGf: sum.replace('-', ''),
      payState: POINTS_PAID,
      createTime: formatChinaTime(time),
      orderSn: order,
    })),
  }))
  // Unlike for points, the sum is passed on as the log has it, including a sign if there is one.
  route.get('/orderAmountLog/getOrderPayLogList', ({ actor, fields }): { content: LogMonth<MoneyLogEntry>[] } => ({
    content: groupLogPageByMonth(moneyLogOf(actor.id), fields, ({ id, title, channel, type, sum, orderType, number, time }) => ({
      id,
      businessName: title,
      payType: channel,
      type,
      tradeAmount: sum,
      orderType,
      mvrxOrderNo: number,
      createTime: formatChinaTime(time),
    })),
  }))
}
