import type { PrizeDraw, Wheel } from '../world/wheels'
import type { WheelActivity, WheelPrize, WheelSpinCounts } from '@/wire/wheel'
import Big from 'big.js'
import { formatChinaTime } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { siteinfo } from '@/config/siteinfo'
import { POINTS_CATEGORIES } from '@/wire/bank'
import { PLAYER_STATE, TINY_PRIZE_LEVEL, WHEEL_PRIZE_TYPE, WHEEL_STAGE, WHEEL_STATE } from '@/wire/wheel'
import { DURATION_DAYS, EXTRA_SPINS, FIRST_SPINS, MAX_EXTRA_SPINS, TARGET_INGOTS, TARGET_POINTS } from '@/wire/wheelRules'
import { creditPoints } from '../bank/points'
import { defineDelayedJob, now } from '../clock'
import { Refusal } from '../refusal'
import { identities } from '../world/identities'
import { linkedPartnerOf } from '../world/partners'
import { nameOf, users } from '../world/people'
import { assists, assistsFor, lastWheelOfUser, prizeDraws, wheels } from '../world/wheels'

export const CARDS = ['Orvane卡', '神龙卡', '麒麟卡', '貔貅卡', '饕餮卡'] as const

type Slot = WheelPrize & { from?: number, to?: number }

const pointsSlot = (id: number, level: WheelPrize['level'], from: number, to: number): Slot => ({ id, level, type: WHEEL_PRIZE_TYPE.points, value: `${from}~${to}`, from, to })
const ingotsSlot = (id: number, level: WheelPrize['level'], from: number, to: number): Slot => ({ id, level, type: WHEEL_PRIZE_TYPE.ingots, value: `${from}~${to}`, from, to })
const cardSlot = (id: number, level: WheelPrize['level'], which: number): Slot => ({ id, level, type: WHEEL_PRIZE_TYPE.card, value: CARDS[which] })

/** The prizes on the wheel in its three stages (points, ingots, cards), in display order */
const SLOTS: Slot[][] = [
  [pointsSlot(1, 1, 10, 15), pointsSlot(2, 2, 5, 9), pointsSlot(3, 3, 3, 5), pointsSlot(4, 4, 0.01, 0.05), pointsSlot(5, 1, 10, 15), pointsSlot(6, 2, 5, 9), pointsSlot(7, 3, 3, 5), pointsSlot(8, 4, 0.01, 0.05)],
  [ingotsSlot(1, 1, 5, 8), ingotsSlot(2, 2, 3, 5), ingotsSlot(3, 3, 1, 3), ingotsSlot(4, 2, 3, 5), ingotsSlot(5, 1, 5, 8), ingotsSlot(6, 2, 3, 5), ingotsSlot(7, 3, 1, 3), ingotsSlot(8, 3, 1, 3)],
  [cardSlot(1, 1, 0), cardSlot(2, 2, 1), cardSlot(3, 3, 2), cardSlot(4, 1, 3), cardSlot(5, 2, 4), cardSlot(6, 3, 1), cardSlot(7, 2, 2), cardSlot(8, 3, 3)],
]

const pickRandom = <T>(list: readonly T[]): T => list[Math.floor(Math.random() * list.length)]

function stageOf({ score, ingots }: Readonly<Wheel>): 0 | 1 | 2 {
  if (score < TARGET_POINTS)
    return WHEEL_STAGE.points
  return ingots < TARGET_INGOTS ? WHEEL_STAGE.ingots : WHEEL_STAGE.cards
}

const hasAllCards = (cards: readonly number[]) => cards.every(count => count > 0)

function stateOf(wheel: Readonly<Wheel>) {
  if (!linkedPartnerOf('kvt', wheel.uid))
    return PLAYER_STATE.closed
  if (wheel.won)
    return PLAYER_STATE.paid
  return wheel.until <= now() ? PLAYER_STATE.late : PLAYER_STATE.running
}

/**
 * Returns the user's latest prize wheel. Creates a new one if there is none, or if a day has passed since the latest
 * was won or expired.
 */
export function getOrCreateWheel(uid: number): Readonly<Wheel> {
  const last = lastWheelOfUser(uid)
  if (last && (last.won ?? last.until) + DAY_MS > now())
    return last
  return wheels.add({ uid, begun: now(), until: now() + DURATION_DAYS * DAY_MS, score: 0, ingots: 0, cards: CARDS.map(() => 0), spins: FIRST_SPINS, watched: 0 })
}

export function toWheelActivity(wheel: Readonly<Wheel>): WheelActivity {
  const { id, uid, score, ingots, cards, spins, until } = wheel
  const stage = stageOf(wheel)
  const [orvaneCardCount, dragonCardCount, kirinCardCount, pixiuCardCount, taotieCardCount] = cards
  const missing = [Number(Big(TARGET_POINTS).minus(score)), TARGET_INGOTS - ingots, cards.filter(count => !count).length]
  return {
    recordId: id,
    uid,
    userName: nameOf(uid),
    userIcon: `${siteinfo.avatarConst}${uid}`,
    targetScore: TARGET_POINTS,
    currentScore: score,
    currentIngot: ingots,
    gapValue: missing[stage],
    wdStatus: WHEEL_STATE.running,
    expireStatus: stateOf(wheel),
    scheduleStatus: stage,
    isCardCollected: hasAllCards(cards),
    orvaneCardCount,
    dragonCardCount,
    kirinCardCount,
    pixiuCardCount,
    taotieCardCount,
    usableSpinCount: spins,
    endTime: formatChinaTime(until),
  }
}

export const wheelPrizesOf = (wheel: Readonly<Wheel>): WheelPrize[] => SLOTS[stageOf(wheel)].map(({ id, level, type, value }) => ({ id, level, type, value }))

/** Returns how many spins are left, and how many advertisements and helpers have earned extra ones. */
export function toWheelSpinCounts({ id, spins, watched }: Readonly<Wheel>): WheelSpinCounts {
  const receivedAssists = assistsFor(id)
  const newUserCount = receivedAssists.filter(({ isNew }) => isNew).length
  return { usableSpinCount: spins, adCount: watched, newUserCount, regularUserCount: receivedAssists.length - newUserCount }
}

function ensureRunning(wheel: Readonly<Wheel>): void {
  const state = stateOf(wheel)
  if (state !== PLAYER_STATE.running)
    throw new Refusal(state === PLAYER_STATE.paid ? '本次活动已领取' : '活动已结束')
}

/** Picks a random prize, or the one set under `/dev` if the wheel's current stage (points, ingots or cards) has it. */
function pickPrize(slots: Slot[], requested?: string): { slot: Slot, value: string } {
  const isAmount = Number(requested) > 0
  const slot = slots.find(({ value }) => value === requested) ?? pickRandom(isAmount ? slots.filter(({ level }) => level !== TINY_PRIZE_LEVEL) : slots)
  if (slot.type === WHEEL_PRIZE_TYPE.card)
    return { slot, value: slot.value }
  if (isAmount)
    return { slot, value: String(Number(requested)) }
  const steps = slot.level === TINY_PRIZE_LEVEL ? 100 : 1
  const { from = 0, to = 0 } = slot
  return { slot, value: String(Math.floor(from * steps + Math.random() * ((to - from) * steps + 1)) / steps) }
}

/** Pays the points for a complete collection of cards, a day after the last card was won. */
const payout = defineDelayedJob('wheelPaysOut', (id: number) => {
  const wheel = wheels.get(id)
  if (wheel)
    creditPoints(wheel.uid, TARGET_POINTS, { kind: POINTS_CATEGORIES.other, title: '工分大转盘' })
})

/** Uses one spin of the wheel: picks a prize, credits it to the player's game and returns it. */
export function spinWheel(wheel: Readonly<Wheel>, requested?: string): WheelPrize {
  ensureRunning(wheel)
  if (wheel.spins <= 0)
    throw new Refusal('抽奖次数不足，快去获取次数吧')
  const stage = stageOf(wheel)
  const { slot: { id, level, type }, value } = pickPrize(SLOTS[stage], requested)
  const cards = wheel.cards.map((count, place) => count + Number(CARDS[place] === value))
  const won = hasAllCards(cards)
  wheels.change(wheel.id, {
    spins: wheel.spins - 1,
    cards,
    score: type === WHEEL_PRIZE_TYPE.points ? Math.min(TARGET_POINTS, Number(Big(wheel.score).plus(value))) : wheel.score,
    ingots: type === WHEEL_PRIZE_TYPE.ingots ? Math.min(TARGET_INGOTS, wheel.ingots + Number(value)) : wheel.ingots,
    won: won ? now() : undefined,
  })
  prizeDraws.add({ uid: wheel.uid, time: now(), type, value })
  if (won)
    payout.scheduleAt(now() + DAY_MS, wheel.id)
  return { id, level, type, value }
}

/** Returns a prize as text: an amount such as "12工分", or the name of a card. */
export const formatPrizeLabel = ({ type, value }: Pick<PrizeDraw, 'type' | 'value'>): string =>
  type === WHEEL_PRIZE_TYPE.card ? value : `${value}${type === WHEEL_PRIZE_TYPE.points ? '工分' : '元宝'}`

/**
 * Whether the user has registered within the last day and verified their identity. The help of new users earns more
 * spins.
 */
function isNewUser(uid: number): boolean {
  return now() - (users.get(uid)?.createtime ?? 0) < DAY_MS && !!identities.get(uid)
}

/** Gives the wheel's owner extra spins for the help of the user `uid`, who can help only once with each wheel. */
export function addSpinsForAssist(wheel: Readonly<Wheel>, uid: number): void {
  if (wheel.uid === uid)
    throw new Refusal('不能为自己助力')
  ensureRunning(wheel)
  const receivedAssists = assistsFor(wheel.id)
  if (receivedAssists.some(one => one.uid === uid))
    throw new Refusal('您已为好友助力过了')
  const isNew = isNewUser(uid)
  if (!isNew && receivedAssists.filter(one => !one.isNew).length >= MAX_EXTRA_SPINS.regularUsers)
    throw new Refusal('好友的助力次数已满')
  assists.add({ wheel: wheel.id, uid, time: now(), isNew })
  wheels.change(wheel.id, { spins: wheel.spins + (isNew ? EXTRA_SPINS.newUser : EXTRA_SPINS.regularUser) })
}

export const spinsPerHelper = (isNew: boolean): number => isNew ? EXTRA_SPINS.newUser : EXTRA_SPINS.regularUser

export function ensureCanEarnAdSpins(wheel: Readonly<Wheel>): void {
  ensureRunning(wheel)
  if (wheel.watched >= MAX_EXTRA_SPINS.watched)
    throw new Refusal('看广告加的次数已用完，可以邀请好友助力')
}

export function addSpinsForAd(wheel: Readonly<Wheel>): void {
  if (wheel.watched < MAX_EXTRA_SPINS.watched && stateOf(wheel) === PLAYER_STATE.running)
    wheels.change(wheel.id, { watched: wheel.watched + 1, spins: wheel.spins + EXTRA_SPINS.watched })
}
