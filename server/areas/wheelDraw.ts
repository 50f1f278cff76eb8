/*
 * Registers the routes of the prize wheel: showing a wheel, spinning it, adding spins for a
 * helper, and listing prizes, winners, draws and assists. Handlers find the wheel by the request's
 * `recordId` or the signed-in user, leave the rules of the game to the functions of
 * `../promotions/wheel`, and shape the result for the app. Handlers wrapped in `toWheelReply`
 * report a refusal inside a normal reply; the others return bare data and let a `Refusal`
 * propagate.
 */
import type { Routes } from '../kernel'
import type { WheelActivity, WheelAssist, WheelDraw, WheelPrize, WheelReply, WheelSpinCounts, WheelWinner } from '@/wire/wheel'
import { formatChinaTime } from '@/common/time/china'
import { siteinfo } from '@/config/siteinfo'
import { PLAYER_STATE } from '@/wire/wheel'
import { addSpinsForAssist, formatPrizeLabel, getOrCreateWheel, spinsPerHelper, spinWheel, toWheelActivity, toWheelSpinCounts, wheelPrizesOf } from '../promotions/wheel'
import { Refusal } from '../refusal'
import { nameOf } from '../world/people'
import { assistsFor, completedWheels, nextPrizes, prizeDrawsOf, wheels } from '../world/wheels'

/**
 * Runs `work` and returns its result. A refusal becomes a successful response with `status: false`, as the app expects
 * for the prize wheel.
 */
function toWheelReply<T>(work: () => T): WheelReply<T> {
  try {
    return { status: true, msg: '', data: work() }
  }
  catch (error) {
    // Only refusals become replies. Any other error is thrown on, so that a defect doesn't look
    // like an ordinary refusal.
    if (error instanceof Refusal)
      return { status: false, msg: error.message }
    throw error
  }
}

const MAX_WINNERS = 20
/**
 * Sorts in place and returns the same array, so the list passed in is reordered too.
 */
const newestFirst = <T extends { time: number }>(list: T[]) => list.sort((one, other) => other.time - one.time)

export function prizeWheelRoutes(route: Routes) {
  function getWheel(recordId: number) {
    const wheel = wheels.get(recordId)
    if (!wheel)
      throw new Refusal('活动不存在')
    return wheel
  }
  /**
   * Returns the prize wheel that the request names; throws unless it's the user's own. Others may see it and add spins,
   * but not play.
   */
  function getOwnWheel(uid: number, recordId: number) {
    const wheel = getWheel(recordId)
    if (wheel.uid !== uid)
      throw new Refusal('活动不存在')
    return wheel
  }

  route.get('/wheelDraw/perCheck', ({ actor }): WheelReply<WheelActivity> => {
    const data = toWheelActivity(getOrCreateWheel(actor.id))
    // Unlike a refusal from `toWheelReply`, this failed status still carries the wheel's data.
    return data.expireStatus === PLAYER_STATE.closed ? { status: false, msg: '请先绑定Quorvel账号', data } : { status: true, msg: '', data }
  })
  // With a `recordId` this shows anybody's wheel, without an ownership check; without one, the
  // user's own, created if needed.
  route.get('/wheelDraw/getSchedule', ({ actor, fields }): WheelActivity =>
    toWheelActivity(fields.has('recordId') ? getWheel(fields.number('recordId')) : getOrCreateWheel(actor.id)))
  route.get('/wheelDraw/getPrizeList', ({ fields }): WheelReply<WheelPrize[]> => toWheelReply(() => wheelPrizesOf(getWheel(fields.number('recordId')))))
  // `getOwnWheel` runs before `shift`, so a request for a missing or foreign wheel uses up no
  // queued prize. With an empty queue, `spinWheel` gets undefined.
  route.once.get('/wheelDraw/prizeDraw', ({ actor, fields }): WheelReply<WheelPrize> =>
    toWheelReply(() => spinWheel(getOwnWheel(actor.id, fields.number('recordId')), nextPrizes.shift()?.value)))
  route.get('/wheelDraw/getUsableSpinCount', ({ actor, fields }): WheelReply<WheelSpinCounts> => toWheelReply(() => toWheelSpinCounts(getOwnWheel(actor.id, fields.number('recordId')))))
  route.once.get('/wheelDraw/addSpinCount', ({ actor, fields }): WheelReply<WheelSpinCounts> => toWheelReply(() => {
    // Not `getOwnWheel`, because the helper is the actor here and the wheel may be somebody
    // else's.
    const wheel = getWheel(fields.number('recordId'))
    addSpinsForAssist(wheel, actor.id)
    return toWheelSpinCounts(wheel)
  }))

  // `slice` copies, so `reverse` leaves the list from `completedWheels` untouched. Of 25 wheels,
  // the 25th comes first and the 6th last.
  route.get('/wheelDraw/getWinRecordList', (): WheelWinner[] => completedWheels(true)
    .slice(-MAX_WINNERS)
    .reverse()
    .map(wheel => ({ userIcon: `${siteinfo.avatarConst}${wheel.uid}`, userName: nameOf(wheel.uid), score: toWheelActivity(wheel).targetScore })))

  /** Returns one page of a list; the first `page` is 1. */
  const pageOf = <T>(list: T[], page: number, size: number) => list.slice((page - 1) * size, page * size)
  // Sorting comes before paging: page 2 of size 10 holds the 11th to 20th newest draws, and a page
  // past the end is empty.
  route.get('/wheelDraw/getUserWinRecord', ({ actor, fields }): WheelDraw[] =>
    pageOf(newestFirst(prizeDrawsOf(actor.id)), fields.number('page', 1), fields.number('size', 10))
      .map(one => ({ winDesc: `抽中${formatPrizeLabel(one)}`, winTime: formatChinaTime(one.time), result: '已计入活动' })))
  route.get('/wheelDraw/getAssistList', ({ actor, fields }): WheelAssist[] =>
    pageOf(newestFirst(assistsFor(getOwnWheel(actor.id, fields.number('recordId')).id)), fields.number('page', 1), fields.number('size', 10))
      .map(({ uid, time, isNew }) => ({ userIcon: `${siteinfo.avatarConst}${uid}`, userName: nameOf(uid), time: formatChinaTime(time), description: `抽奖次数+${spinsPerHelper(isNew)}` })))
}
