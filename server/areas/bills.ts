import type { Routes } from '../kernel'
import type { LogMonth, MoneyLogEntry, PointsLogEntry } from '@/wire/bank'
import { formatChinaTime } from '@/common/time/china'
import { groupLogPageByMonth } from '../bank/monthlyLogPage'
import { moneyLogOf } from '../bank/payments'
import { pointsLogOf } from '../bank/points'

export function moneyAndPointsLogRoutes(route: Routes) {
  route.get('/gfLog/getGfLogList', ({ actor, fields }): { content: LogMonth<PointsLogEntry>[] } => ({
    content: groupLogPageByMonth(pointsLogOf(actor.id), fields, ({ id, title, sum, time, order }) => ({
      id,
      businessName: title,
      status: sum.startsWith('-') ? 0 : 1,
      payGf: sum.replace('-', ''),
      payState: 0,
      createTime: formatChinaTime(time),
      orderSn: order,
    })),
  }))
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
