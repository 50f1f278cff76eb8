import type { Broadcast } from '../world/live'
import type { LiveFigures } from '@/wire/liveHall'
import Big from 'big.js'
import { DIAMONDS_A_POINT } from '@/wire/live'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { broadcastsOf, visitsOf } from '../world/live'
import { incomeLines, liveAccounts } from '../world/liveIncome'
import { fansOf } from '../world/relations'

export const earningsOf = (uid: number): string => liveAccounts.get(uid)?.points ?? '0.00'

/** The balance and its line change in one step. */
function move(uid: number, sum: Big, changeType: 0 | 1): void {
  const points = new Big(earningsOf(uid)).plus(changeType ? sum : sum.times(-1))
  if (points.lt(0))
    throw new Refusal('可提现余额不足')
  if (liveAccounts.get(uid))
    liveAccounts.change(uid, { points: points.toFixed(2) })
  else
    liveAccounts.add({ id: uid, points: points.toFixed(2) })
  incomeLines.add({ uid, changeType, points: sum.toFixed(2), time: now() })
}

const diamondsOf = ({ id }: Readonly<Broadcast>) => visitsOf(id).reduce((sum, { diamonds }) => sum + diamonds, 0)

/** A broadcast has ended: what it was given becomes the anchor's points. */
export function payAnchor(broadcast: Readonly<Broadcast>): void {
  const points = new Big(diamondsOf(broadcast)).div(DIAMONDS_A_POINT).round(2, Big.roundDown)
  if (points.gt(0))
    move(broadcast.uid, points, 1)
}

export function withdraw(uid: number, amount: number): void {
  if (!Number.isSafeInteger(amount) || amount <= 0)
    throw new Refusal('提取数量有误')
  move(uid, new Big(amount), 0)
}

const MINUTE_MS = 60_000

export function figuresSince(anchor: number, since: number): LiveFigures {
  const held = broadcastsOf(anchor).filter(({ startTime, endTime }) => startTime >= since || endTime >= since || !endTime)
  return {
    gainDiamondTotal: held.reduce((sum, one) => sum + diamondsOf(one), 0),
    audienceNumTotal: held.reduce((sum, { id }) => sum + visitsOf(id).length, 0),
    increaseFansTotal: fansOf(anchor).filter(({ createtime = 0 }) => createtime >= since).length,
    roomDurationTotal: Math.round(held.reduce((sum, { startTime, endTime }) => sum + (endTime || now()) - Math.max(startTime, since), 0) / MINUTE_MS),
  }
}
