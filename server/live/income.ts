/*
 * Turns the diamonds given in broadcasts into points for the anchor, takes withdrawals from those
 * points, and sums up an anchor's figures for a period. Credits and withdrawals both go through
 * changeBalance, which checks the new balance before it stores it and logs the change. Balances
 * are strings with two decimals and are calculated with Big, which avoids the rounding errors of
 * binary fractions.
 */
import type { Broadcast } from '../world/live'
import type { LiveFigures } from '@/wire/liveHall'
import Big from 'big.js'
import { DIAMONDS_PER_POINT } from '@/wire/live'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { broadcastsOf, broadcastViewersOf } from '../world/live'
import { incomeLog, liveAccounts } from '../world/liveIncome'
import { fansOf } from '../world/userFollows'

export const anchorBalanceOf = (uid: number): string => liveAccounts.get(uid)?.points ?? '0.00'

/**
 * Adds points to an anchor's balance, or with `changeType` 0 subtracts them, and logs the change. Throws when the
 * balance is too low.
 */
function changeBalance(uid: number, sum: Big, changeType: 0 | 1): void {
  const points = new Big(anchorBalanceOf(uid)).plus(changeType ? sum : sum.times(-1))
  if (points.lt(0))
    throw new Refusal('可提现余额不足')
  if (liveAccounts.get(uid))
    liveAccounts.change(uid, { points: points.toFixed(2) })
  else
    liveAccounts.add({ id: uid, points: points.toFixed(2) })
  incomeLog.add({ uid, changeType, points: sum.toFixed(2), time: now() })
}

const diamondsGivenIn = ({ id }: Readonly<Broadcast>) => broadcastViewersOf(id).reduce((sum, { diamonds }) => sum + diamonds, 0)

/** At the end of a broadcast, converts the diamonds given in it into points and adds them to the anchor's balance. */
export function creditBroadcastEarnings(broadcast: Readonly<Broadcast>): void {
  // Rounds down to whole hundredths, so a quotient of 12.349 credits 12.34. Less than 0.01 becomes
  // 0 and leaves neither a balance change nor a log entry.
  const points = new Big(diamondsGivenIn(broadcast)).div(DIAMONDS_PER_POINT).round(2, Big.roundDown)
  if (points.gt(0))
    changeBalance(broadcast.uid, points, 1)
}

export function deductWithdrawal(uid: number, amount: number): void {
  if (!Number.isSafeInteger(amount) || amount <= 0)
    throw new Refusal('提取数量有误')
  changeBalance(uid, new Big(amount), 0)
}

const MINUTE_MS = 60_000

export function liveFiguresSince(anchor: number, since: number): LiveFigures {
  // Selects broadcasts that overlap the period, so also one that began earlier and either ended
  // within it or has no end yet.
  const recentBroadcasts = broadcastsOf(anchor).filter(({ startTime, endTime }) => startTime >= since || endTime >= since || !endTime)
  // Only the duration is cut at `since`: with 10:00, a broadcast from 9:30 to 10:45 adds 45
  // minutes. Diamonds and viewers count for the whole broadcast, and someone who watched two
  // broadcasts counts twice.
  return {
    gainDiamondTotal: recentBroadcasts.reduce((sum, one) => sum + diamondsGivenIn(one), 0),
    audienceNumTotal: recentBroadcasts.reduce((sum, { id }) => sum + broadcastViewersOf(id).length, 0),
    increaseFansTotal: fansOf(anchor).filter(({ createtime = 0 }) => createtime >= since).length,
    roomDurationTotal: Math.round(recentBroadcasts.reduce((sum, { startTime, endTime }) => sum + (endTime || now()) - Math.max(startTime, since), 0) / MINUTE_MS),
  }
}
