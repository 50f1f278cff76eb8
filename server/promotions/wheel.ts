import type { Draw, Wheel } from '../world/wheels'
import type { WheelActivity, WheelPrize, WheelSpins } from '@/wire/wheel'
import Big from 'big.js'
import { chinaTime } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { siteinfo } from '@/config/siteinfo'
import { POINTS } from '@/wire/bank'
import { ACTIVITY, PRIZE, STAGE, WHEEL } from '@/wire/wheel'
import { FIRST_SPINS, INGOTS, LASTS_DAYS, MOST, SPINS, TARGET } from '@/wire/wheelRules'
import { creditPoints } from '../bank/points'
import { due, now } from '../clock'
import { Refusal } from '../refusal'
import { identities } from '../world/identities'
import { boundPartner } from '../world/partners'
import { nameOf, users } from '../world/people'
import { assists, assistsFor, draws, lastWheelOf, wheels } from '../world/wheels'

export const CARDS = ['Orvane卡', '神龙卡', '麒麟卡', '貔貅卡', '饕餮卡'] as const

type Slot = WheelPrize & { from?: number, to?: number }

const points = (id: number, level: WheelPrize['level'], from: number, to: number): Slot => ({ id, level, type: PRIZE.points, value: `${from}~${to}`, from, to })
const ingots = (id: number, level: WheelPrize['level'], from: number, to: number): Slot => ({ id, level, type: PRIZE.ingots, value: `${from}~${to}`, from, to })
const card = (id: number, level: WheelPrize['level'], which: number): Slot => ({ id, level, type: PRIZE.card, value: CARDS[which] })

/** What stands on the wheel in each stage, in its order */
const SLOTS: Slot[][] = [
  [points(1, 1, 10, 15), points(2, 2, 5, 9), points(3, 3, 3, 5), points(4, 4, 0.01, 0.05), points(5, 1, 10, 15), points(6, 2, 5, 9), points(7, 3, 3, 5), points(8, 4, 0.01, 0.05)],
  [ingots(1, 1, 5, 8), ingots(2, 2, 3, 5), ingots(3, 3, 1, 3), ingots(4, 2, 3, 5), ingots(5, 1, 5, 8), ingots(6, 2, 3, 5), ingots(7, 3, 1, 3), ingots(8, 3, 1, 3)],
  [card(1, 1, 0), card(2, 2, 1), card(3, 3, 2), card(4, 1, 3), card(5, 2, 4), card(6, 3, 1), card(7, 2, 2), card(8, 3, 3)],
]

/** All that is there counts the same; luck alone decides. */
const anyOf = <T>(list: readonly T[]): T => list[Math.floor(Math.random() * list.length)]

function stageOf({ score, ingots }: Readonly<Wheel>): 0 | 1 | 2 {
  if (score < TARGET)
    return STAGE.points
  return ingots < INGOTS ? STAGE.ingots : STAGE.cards
}

const hasAll = (cards: readonly number[]) => cards.every(count => count > 0)

function stateOf(wheel: Readonly<Wheel>) {
  if (!boundPartner('kvt', wheel.uid))
    return ACTIVITY.closed
  if (wheel.won)
    return ACTIVITY.paid
  return wheel.until <= now() ? ACTIVITY.late : ACTIVITY.running
}

/** The activity that a person can go on with. A new one begins a day after the last has ended. */
export function wheelOf(uid: number): Readonly<Wheel> {
  const last = lastWheelOf(uid)
  if (last && (last.won ?? last.until) + DAY_MS > now())
    return last
  return wheels.add({ uid, begun: now(), until: now() + LASTS_DAYS * DAY_MS, score: 0, ingots: 0, cards: CARDS.map(() => 0), spins: FIRST_SPINS, watched: 0 })
}

export function activity(wheel: Readonly<Wheel>): WheelActivity {
  const { id, uid, score, ingots, cards, spins, until } = wheel
  const stage = stageOf(wheel)
  const [orvaneCardCount, dragonCardCount, kirinCardCount, pixiuCardCount, taotieCardCount] = cards
  const missing = [Number(Big(TARGET).minus(score)), INGOTS - ingots, cards.filter(count => !count).length]
  return {
    recordId: id,
    uid,
    userName: nameOf(uid),
    userIcon: `${siteinfo.avatarConst}${uid}`,
    targetScore: TARGET,
    currentScore: score,
    currentIngot: ingots,
    gapValue: missing[stage],
    wdStatus: WHEEL.running,
    expireStatus: stateOf(wheel),
    scheduleStatus: stage,
    isCardCollected: hasAll(cards),
    orvaneCardCount,
    dragonCardCount,
    kirinCardCount,
    pixiuCardCount,
    taotieCardCount,
    usableSpinCount: spins,
    endTime: chinaTime(until),
  }
}

export const slotsOf = (wheel: Readonly<Wheel>): WheelPrize[] => SLOTS[stageOf(wheel)].map(({ id, level, type, value }) => ({ id, level, type, value }))

export function spinsOf({ id, spins, watched }: Readonly<Wheel>): WheelSpins {
  const helped = assistsFor(id)
  const newUserCount = helped.filter(({ isNew }) => isNew).length
  return { usableSpinCount: spins, adCount: watched, newUserCount, regularUserCount: helped.length - newUserCount }
}

function mustRun(wheel: Readonly<Wheel>): void {
  const state = stateOf(wheel)
  if (state !== ACTIVITY.running)
    throw new Refusal(state === ACTIVITY.paid ? '本次活动已领取' : '活动已结束')
}

/** What the panel has set comes next, where the stage has it. */
function choose(slots: Slot[], wanted?: string): { slot: Slot, value: string } {
  const isAmount = Number(wanted) > 0
  const slot = slots.find(({ value }) => value === wanted) ?? anyOf(isAmount ? slots.filter(({ level }) => level !== 4) : slots)
  if (slot.type === PRIZE.card)
    return { slot, value: slot.value }
  if (isAmount)
    return { slot, value: String(Number(wanted)) }
  const steps = slot.level === 4 ? 100 : 1
  const { from = 0, to = 0 } = slot
  return { slot, value: String(Math.floor(from * steps + Math.random() * ((to - from) * steps + 1)) / steps) }
}

/** What was collected arrives a day later. */
const payout = due('wheelPaysOut', (id: number) => {
  const wheel = wheels.get(id)
  if (wheel)
    creditPoints(wheel.uid, TARGET, { kind: POINTS.other, title: '工分大转盘' })
})

export function draw(wheel: Readonly<Wheel>, wanted?: string): WheelPrize {
  mustRun(wheel)
  if (wheel.spins <= 0)
    throw new Refusal('抽奖次数不足，快去获取次数吧')
  const stage = stageOf(wheel)
  const { slot: { id, level, type }, value } = choose(SLOTS[stage], wanted)
  const cards = wheel.cards.map((count, place) => count + Number(CARDS[place] === value))
  const won = hasAll(cards)
  wheels.change(wheel.id, {
    spins: wheel.spins - 1,
    cards,
    score: type === PRIZE.points ? Math.min(TARGET, Number(Big(wheel.score).plus(value))) : wheel.score,
    ingots: type === PRIZE.ingots ? Math.min(INGOTS, wheel.ingots + Number(value)) : wheel.ingots,
    won: won ? now() : undefined,
  })
  draws.add({ uid: wheel.uid, time: now(), type, value })
  if (won)
    payout.at(now() + DAY_MS, wheel.id)
  return { id, level, type, value }
}

export const drawnAs = ({ type, value }: Pick<Draw, 'type' | 'value'>): string =>
  type === PRIZE.card ? value : `${value}${type === PRIZE.points ? '工分' : '元宝'}`

/** New are those who came within a day and have shown who they are. */
function isNewUser(uid: number): boolean {
  return now() - (users.get(uid)?.createtime ?? 0) < DAY_MS && !!identities.get(uid)
}

/** A friend helps, once an activity. */
export function assist(wheel: Readonly<Wheel>, uid: number): void {
  if (wheel.uid === uid)
    throw new Refusal('不能为自己助力')
  mustRun(wheel)
  const helped = assistsFor(wheel.id)
  if (helped.some(one => one.uid === uid))
    throw new Refusal('您已为好友助力过了')
  const isNew = isNewUser(uid)
  if (!isNew && helped.filter(one => !one.isNew).length >= MOST.regularUsers)
    throw new Refusal('好友的助力次数已满')
  assists.add({ wheel: wheel.id, uid, time: now(), isNew })
  wheels.change(wheel.id, { spins: wheel.spins + (isNew ? SPINS.newUser : SPINS.regularUser) })
}

export const spinsFor = (isNew: boolean): number => isNew ? SPINS.newUser : SPINS.regularUser

/** Nobody watches an advertisement that earns nothing. */
export function mayWatch(wheel: Readonly<Wheel>): void {
  mustRun(wheel)
  if (wheel.watched >= MOST.watched)
    throw new Refusal('看广告加的次数已用完，可以邀请好友助力')
}

/** An advertisement has been watched. */
export function rewardSpins(wheel: Readonly<Wheel>): void {
  if (wheel.watched < MOST.watched && stateOf(wheel) === ACTIVITY.running)
    wheels.change(wheel.id, { watched: wheel.watched + 1, spins: wheel.spins + SPINS.watched })
}
