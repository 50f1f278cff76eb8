/*
 * Shows anchors their balance, figures and income log, pays earnings out as points, and manages
 * the bans from their rooms. The routes treat the signed-in user as the anchor, whose user id is
 * also the room's id. A withdrawal moves an amount from the live income to the points account,
 * while the log is read back in groups by calendar month in China time.
 */
import type { Routes, SignedInRequest } from '../../kernel'
import type { IncomeLogRecord } from '../../world/liveIncome'
import type { Infer } from '@/common/schema'
import type { BannedUser, LiveAccount, liveBill, LiveMonth, LiveRoomData } from '@/wire/liveHall'
import Big from 'big.js'
import { formatChinaTime, startOfChinaDay } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { POINTS_CATEGORIES } from '@/wire/bank'
import { LIVE_CHANGE } from '@/wire/liveHall'
import { ensureCorrectPayPassword } from '../../bank/payPassword'
import { changePoints } from '../../bank/points'
import { now } from '../../clock'
import { avatarUrl } from '../../files/urls'
import { anchorBalanceOf, deductWithdrawal, liveFiguresSince } from '../../live/income'
import { Refusal } from '../../refusal'
import { findRoomBan, roomBans, roomBansOf } from '../../world/live'
import { incomeLogOf } from '../../world/liveIncome'
import { nameOf } from '../../world/people'

/**
 * Adds with Big because binary fractions would drift: 0.1 and 0.2 give '0.30'. Without a matching
 * line the result is '0.00'.
 */
const sumOfType = (lines: IncomeLogRecord[], type: number) =>
  lines.filter(({ changeType }) => changeType === type).reduce((sum, { points }) => sum.plus(points), new Big(0)).toFixed(2)

/**
 * Returns one page of the anchor's earnings and withdrawals, grouped by month. The totals of a month also include its
 * entries on other pages.
 */
function groupEarningsByMonth({ actor, fields }: SignedInRequest): LiveMonth[] {
  const [page, size] = [fields.number('currentPage', 1), Math.min(100, fields.number('size', 20))]
  // Year 2024 and month 3 give '2024-03'. Without `timeMonth` the prefix is empty, which every
  // month starts with, so the year alone has no effect.
  const month = fields.has('timeMonth') ? `${fields.number('timeYear')}-${String(fields.number('timeMonth')).padStart(2, '0')}` : ''
  const monthOf = ({ time }: IncomeLogRecord) => formatChinaTime(time).slice(0, 7)
  const lines = incomeLogOf(actor.id).filter(line => monthOf(line).startsWith(month)).sort((one, other) => other.id - one.id)
  // The type filter and the page apply to `shown` only. `lines` stays whole, so the monthly totals
  // ignore the `changeType` filter too.
  const shown = lines.filter(({ changeType }) => !fields.has('changeType') || changeType === fields.number('changeType')).slice((page - 1) * size, page * size)
  // A Set keeps insertion order, so the months appear in the order of the sorted entries, and only
  // months with an entry on this page are returned.
  return [...new Set(shown.map(monthOf))].map((time) => {
    const all = lines.filter(line => monthOf(line) === time)
    return {
      time,
      expendAmount: sumOfType(all, LIVE_CHANGE.withdrawal),
      incomeAmount: sumOfType(all, LIVE_CHANGE.income),
      imUserAccountLogList: shown.filter(line => monthOf(line) === time)
        .map(({ id, changeType, points, time }) => ({ id, changeType, changeGf: String(Number(points)), currencyType: 0, createTime: formatChinaTime(time) })),
    }
  })
}

/** Returns an anchor's earnings and pays them out, and lists and lifts the bans from the anchor's room. */
export function earningsAndBanListRoutes(route: Routes) {
  route.get('/imUserAccount/getUserAccount', ({ actor }): LiveAccount => ({ stayWithdrawGf: String(Number(anchorBalanceOf(actor.id))) }))
  route.get('/imUserAccount/getUserRoomData', ({ actor }): LiveRoomData => {
    // The periods include today: going back 6 days from its start covers seven calendar days, and
    // 29 days covers thirty. Fixed day lengths fit because China has no daylight saving time.
    const today = startOfChinaDay(now())
    return {
      todayInfo: liveFiguresSince(actor.id, today),
      sevenDayInfo: liveFiguresSince(actor.id, today - 6 * DAY_MS),
      monthDayInfo: liveFiguresSince(actor.id, today - 29 * DAY_MS),
    }
  })
  route.once.post('/imUserAccount/imGfWithdraw', (request): void => {
    const { actor, fields } = request
    ensureCorrectPayPassword(actor.id, fields.text('payPassword', ''))
    const amount = fields.number('withdrawAmount')
    // Must come before the points are added, so that a refused deduction ends the request with
    // nothing credited.
    deductWithdrawal(actor.id, amount)
    changePoints(actor.id, amount, { kind: POINTS_CATEGORIES.live, title: '直播收益提取' })
  })
  route.get('/imUserAccountLog/imAccountLogList', (request): Infer<typeof liveBill> => ({ content: groupEarningsByMonth(request) }))

  // A ban without a recorded author is shown as the anchor's own, and one without a time gets an
  // empty text.
  route.get('/imBlackUser/imBlackUserList', (request): BannedUser[] => roomBansOf(request.actor.id).reverse().map(({ uid, by, time }) => ({
    uid,
    blackUsername: nameOf(uid),
    blackAvatar: avatarUrl(request, uid),
    operateUsername: nameOf(by ?? request.actor.id),
    crateTime: time ? formatChinaTime(time) : '',
  })))
  route.post('/imBlackUser/delImBlackUser', ({ actor, fields }) => {
    // Without a `roomId` the user's own room is meant.
    if (fields.number('roomId', actor.id) !== actor.id)
      throw new Refusal('只有主播可以操作')
    const ban = findRoomBan(actor.id, fields.number('blackUid'))
    // A ban that is already lifted isn't an error, so the request can be repeated.
    if (ban)
      roomBans.remove(ban.id)
  })
}
