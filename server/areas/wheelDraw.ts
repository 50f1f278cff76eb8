import type { Routes } from '../kernel'
import type { WheelActivity, WheelAssist, WheelDraw, WheelPrize, WheelReply, WheelSpins, WheelWinner } from '@/wire/wheel'
import { chinaTime } from '@/common/time/china'
import { siteinfo } from '@/config/siteinfo'
import { ACTIVITY } from '@/wire/wheel'
import { activity, assist, draw, drawnAs, slotsOf, spinsFor, spinsOf, wheelOf } from '../promotions/wheel'
import { Refusal } from '../refusal'
import { nameOf } from '../world/people'
import { assistsFor, drawsOf, nextPrizes, wheels, wonWheels } from '../world/wheels'

/** The wheel says no in a good answer. */
function reply<T>(work: () => T): WheelReply<T> {
  try {
    return { status: true, msg: '', data: work() }
  }
  catch (error) {
    if (error instanceof Refusal)
      return { status: false, msg: error.message }
    throw error
  }
}

const SHOWN_WINNERS = 20
const newest = <T extends { time: number }>(list: T[]) => list.sort((one, other) => other.time - one.time)

export function wheelDraw(route: Routes) {
  function named(recordId: number) {
    const wheel = wheels.get(recordId)
    if (!wheel)
      throw new Refusal('活动不存在')
    return wheel
  }
  /** Others may look at a wheel and help; only its owner plays. */
  function own(uid: number, recordId: number) {
    const wheel = named(recordId)
    if (wheel.uid !== uid)
      throw new Refusal('活动不存在')
    return wheel
  }

  route.get('/wheelDraw/perCheck', ({ actor }): WheelReply<WheelActivity> => {
    const data = activity(wheelOf(actor.id))
    return data.expireStatus === ACTIVITY.closed ? { status: false, msg: '请先绑定Quorvel账号', data } : { status: true, msg: '', data }
  })
  route.get('/wheelDraw/getSchedule', ({ actor, fields }): WheelActivity =>
    activity(fields.has('recordId') ? named(fields.number('recordId')) : wheelOf(actor.id)))
  route.get('/wheelDraw/getPrizeList', ({ fields }): WheelReply<WheelPrize[]> => reply(() => slotsOf(named(fields.number('recordId')))))
  route.once.get('/wheelDraw/prizeDraw', ({ actor, fields }): WheelReply<WheelPrize> =>
    reply(() => draw(own(actor.id, fields.number('recordId')), nextPrizes.shift()?.value)))
  route.get('/wheelDraw/getUsableSpinCount', ({ actor, fields }): WheelReply<WheelSpins> => reply(() => spinsOf(own(actor.id, fields.number('recordId')))))
  route.once.get('/wheelDraw/addSpinCount', ({ actor, fields }): WheelReply<WheelSpins> => reply(() => {
    const wheel = named(fields.number('recordId'))
    assist(wheel, actor.id)
    return spinsOf(wheel)
  }))

  route.get('/wheelDraw/getWinRecordList', (): WheelWinner[] => wonWheels(true)
    .slice(-SHOWN_WINNERS)
    .reverse()
    .map(wheel => ({ userIcon: `${siteinfo.avatarConst}${wheel.uid}`, userName: nameOf(wheel.uid), score: activity(wheel).targetScore })))

  /** Pages are counted from one. */
  const pageOf = <T>(list: T[], page: number, size: number) => list.slice((page - 1) * size, page * size)
  route.get('/wheelDraw/getUserWinRecord', ({ actor, fields }): WheelDraw[] =>
    pageOf(newest(drawsOf(actor.id)), fields.number('page', 1), fields.number('size', 10))
      .map(one => ({ winDesc: `抽中${drawnAs(one)}`, winTime: chinaTime(one.time), result: '已计入活动' })))
  route.get('/wheelDraw/getAssistList', ({ actor, fields }): WheelAssist[] =>
    pageOf(newest(assistsFor(own(actor.id, fields.number('recordId')).id)), fields.number('page', 1), fields.number('size', 10))
      .map(({ uid, time, isNew }) => ({ userIcon: `${siteinfo.avatarConst}${uid}`, userName: nameOf(uid), time: chinaTime(time), description: `抽奖次数+${spinsFor(isNew)}` })))
}
