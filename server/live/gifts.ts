import type { GiftAccount, ImGift } from '@/wire/live'
import { changeDiamonds, diamondBalanceOf } from '../bank/diamonds'
import { Refusal } from '../refusal'
import { broadcasts, broadcastViewers, findBroadcastViewer } from '../world/live'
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

const MAX_GIFT_COUNT = 9999

/** Diamonds that a user must have given to reach a grade. Each step is larger than the one before. */
const diamondsForGrade = (grade: number) => 50 * grade * (grade + 1)
const gradeForDiamonds = (given: number) => Math.floor((-1 + Math.sqrt(1 + 4 * given / 50)) / 2)

export function gradeAndDiamondsOf(uid: number): GiftAccount {
  const { imGrade = 0, givenDiamonds = 0 } = users.get(uid) ?? {}
  const expNum = Math.max(givenDiamonds, diamondsForGrade(imGrade))
  return { grade: imGrade, expNum, nextExpNum: diamondsForGrade(imGrade + 1), integralBalance: diamondBalanceOf(uid) }
}

/**
 * Takes a gift's price from the user's diamonds, credits it to the broadcast, and raises the user's grade. Doesn't
 * notify the room.
 */
export function chargeAndRecordGift(uid: number, broadcast: number, giftId: number, count: number): void {
  const gift = GIFTS.find(({ id }) => id === giftId)
  if (!gift || !Number.isSafeInteger(count) || count < 1 || count > MAX_GIFT_COUNT)
    throw new Refusal('礼物不存在')
  const { uid: anchor } = broadcasts.get(broadcast)!
  const sum = gift.giftPrice * count
  changeDiamonds(uid, -sum, `送给${nameOf(anchor)}${gift.giftName}`)
  const viewer = findBroadcastViewer(broadcast, uid) ?? broadcastViewers.add({ broadcast, uid, diamonds: 0 })
  broadcastViewers.change(viewer.id, { diamonds: viewer.diamonds + sum })
  const givenDiamonds = gradeAndDiamondsOf(uid).expNum + sum
  users.change(uid, { givenDiamonds, imGrade: Math.max(users.get(uid)!.imGrade, gradeForDiamonds(givenDiamonds)) })
}
