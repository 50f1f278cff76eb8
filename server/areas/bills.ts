import type { Routes } from '../kernel'
import type { MoneyLogEntry, Month, PointsLogEntry } from '@/wire/bank'
import { chinaTime } from '@/common/time/china'
import { monthsOf } from '../bank/months'
import { moneyLinesOf } from '../bank/payments'
import { pointsLinesOf } from '../bank/points'

export function bills(route: Routes) {
  route.get('/gfLog/getGfLogList', ({ actor, fields }): { content: Month<PointsLogEntry>[] } => ({
    content: monthsOf(pointsLinesOf(actor.id), fields, ({ id, title, sum, time, order }) => ({
      id,
      businessName: title,
      status: sum.startsWith('-') ? 0 : 1,
      payGf: sum.replace('-', ''),
      payState: 0,
      createTime: chinaTime(time),
      orderSn: order,
    })),
  }))
  route.get('/orderAmountLog/getOrderPayLogList', ({ actor, fields }): { content: Month<MoneyLogEntry>[] } => ({
    content: monthsOf(moneyLinesOf(actor.id), fields, ({ id, title, channel, type, sum, orderType, number, time }) => ({
      id,
      businessName: title,
      payType: channel,
      type,
      tradeAmount: sum,
      orderType,
      mvrxOrderNo: number,
      createTime: chinaTime(time),
    })),
  }))
}
