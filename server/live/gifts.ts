import type { GiftAccount, ImGift } from '@/wire/live'
import { diamondsOf, moveDiamonds } from '../bank/diamonds'
import { Refusal } from '../refusal'
import { broadcasts, findVisit, visits } from '../world/live'
import { nameOf, users } from '../world/people'

export const GIFTS: readonly Omit<ImGift, 'giftImg'>[] = [
  ['小心心', 1],
  ['玫瑰', 5],
  ['棒棒糖', 10],
  ['奶茶', 20],
  ['掌声', 30],
  ['气球', 52],
  ['蛋糕', 99],
  ['麦克风', 188],
  ['星星瓶', 299],
  ['皇冠', 520],
  ['跑车', 1314],
  ['火箭', 5200],
].map(([giftName, giftPrice], at) => ({ id: at + 1, giftName: String(giftName), giftPrice: Number(giftPrice) }))

const MOST_AT_ONCE = 9999

/** So many diamonds lead to a grade; each is a little further than the one before. */
const stepTo = (grade: number) => 50 * grade * (grade + 1)
const gradeOf = (given: number) => Math.floor((-1 + Math.sqrt(1 + 4 * given / 50)) / 2)

export function accountOf(uid: number): GiftAccount {
  const { imGrade = 0, givenDiamonds = 0 } = users.get(uid) ?? {}
  const expNum = Math.max(givenDiamonds, stepTo(imGrade))
  return { grade: imGrade, expNum, nextExpNum: stepTo(imGrade + 1), integralBalance: diamondsOf(uid) }
}

/** Pays for a gift and credits it to the broadcast. */
export function give(uid: number, broadcast: number, giftId: number, count: number): void {
  const gift = GIFTS.find(({ id }) => id === giftId)
  if (!gift || !Number.isSafeInteger(count) || count < 1 || count > MOST_AT_ONCE)
    throw new Refusal('礼物不存在')
  const { uid: anchor } = broadcasts.get(broadcast)!
  const sum = gift.giftPrice * count
  moveDiamonds(uid, -sum, `送给${nameOf(anchor)}${gift.giftName}`)
  const visit = findVisit(broadcast, uid) ?? visits.add({ broadcast, uid, diamonds: 0 })
  visits.change(visit.id, { diamonds: visit.diamonds + sum })
  const givenDiamonds = accountOf(uid).expNum + sum
  users.change(uid, { givenDiamonds, imGrade: Math.max(users.get(uid)!.imGrade, gradeOf(givenDiamonds)) })
}
