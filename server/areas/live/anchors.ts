import type { Call, Routes } from '../../kernel'
import type { IncomeLine } from '../../world/liveIncome'
import type { Read } from '@/common/read'
import type { LiveAccount, liveBill, LiveMonth, LiveRoomData, ShutOutUser } from '@/wire/liveHall'
import Big from 'big.js'
import { chinaMidnight, chinaTime } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { POINTS } from '@/wire/bank'
import { LIVE_CHANGE } from '@/wire/liveHall'
import { provePayPassword } from '../../bank/payPassword'
import { movePoints } from '../../bank/points'
import { now } from '../../clock'
import { avatarOf } from '../../files/addresses'
import { earningsOf, figuresSince, withdraw } from '../../live/income'
import { Refusal } from '../../refusal'
import { findShutOut, shutOuts, shutOutsOf } from '../../world/live'
import { incomeLinesOf } from '../../world/liveIncome'
import { nameOf } from '../../world/people'

const total = (lines: IncomeLine[], type: number) =>
  lines.filter(({ changeType }) => changeType === type).reduce((sum, { points }) => sum.plus(points), new Big(0)).toFixed(2)

/** Whole months' totals, with those entries that stand on this page */
function billOf({ actor, fields }: Call): LiveMonth[] {
  const [page, size] = [fields.number('currentPage', 1), Math.min(100, fields.number('size', 20))]
  const month = fields.has('timeMonth') ? `${fields.number('timeYear')}-${String(fields.number('timeMonth')).padStart(2, '0')}` : ''
  const monthOf = ({ time }: IncomeLine) => chinaTime(time).slice(0, 7)
  const lines = incomeLinesOf(actor.id).filter(line => monthOf(line).startsWith(month)).sort((one, other) => other.id - one.id)
  const shown = lines.filter(({ changeType }) => !fields.has('changeType') || changeType === fields.number('changeType')).slice((page - 1) * size, page * size)
  return [...new Set(shown.map(monthOf))].map((time) => {
    const all = lines.filter(line => monthOf(line) === time)
    return {
      time,
      expendAmount: total(all, LIVE_CHANGE.withdrawal),
      incomeAmount: total(all, LIVE_CHANGE.income),
      imUserAccountLogList: shown.filter(line => monthOf(line) === time)
        .map(({ id, changeType, points, time }) => ({ id, changeType, changeGf: String(Number(points)), currencyType: 0, createTime: chinaTime(time) })),
    }
  })
}

export function anchors(route: Routes) {
  route.get('/imUserAccount/getUserAccount', ({ actor }): LiveAccount => ({ stayWithdrawGf: String(Number(earningsOf(actor.id))) }))
  route.get('/imUserAccount/getUserRoomData', ({ actor }): LiveRoomData => {
    const today = chinaMidnight(now())
    return {
      todayInfo: figuresSince(actor.id, today),
      sevenDayInfo: figuresSince(actor.id, today - 6 * DAY_MS),
      monthDayInfo: figuresSince(actor.id, today - 29 * DAY_MS),
    }
  })
  route.once.post('/imUserAccount/imGfWithdraw', (call): void => {
    const { actor, fields } = call
    provePayPassword(actor.id, fields.text('payPassword', ''))
    const amount = fields.number('withdrawAmount')
    withdraw(actor.id, amount)
    movePoints(actor.id, amount, { kind: POINTS.live, title: '直播收益提取' })
  })
  route.get('/imUserAccountLog/imAccountLogList', (call): Read<typeof liveBill> => ({ content: billOf(call) }))

  route.get('/imBlackUser/imBlackUserList', (call): ShutOutUser[] => shutOutsOf(call.actor.id).reverse().map(({ uid, by, time }) => ({
    uid,
    blackUsername: nameOf(uid),
    blackAvatar: avatarOf(call, uid),
    operateUsername: nameOf(by ?? call.actor.id),
    crateTime: time ? chinaTime(time) : '',
  })))
  route.post('/imBlackUser/delImBlackUser', ({ actor, fields }) => {
    if (fields.number('roomId', actor.id) !== actor.id)
      throw new Refusal('只有主播可以操作')
    const known = findShutOut(actor.id, fields.number('blackUid'))
    if (known)
      shutOuts.remove(known.id)
  })
}
