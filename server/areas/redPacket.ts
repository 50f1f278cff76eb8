import type { Routes } from '../kernel'
import type { Read } from '@/common/read'
import type { GroupSize, packetState, RedPacketDetail, redPacketDraws, UnpostedPacket } from '@/wire/redPacket'
import Big from 'big.js'
import { chinaTime } from '@/common/time/china'
import { POINTS } from '@/wire/bank'
import { chargePoints } from '../bank/points'
import { addPacket, drawShare, drawsOf, packetFor, stateFor, unposted } from '../bank/redPackets'
import { givenSum, sumText } from '../bank/sums'
import { avatarOf } from '../files/addresses'
import { mayWriteInto, mustBeMember } from '../messaging/posting'
import { Refusal } from '../refusal'
import { membersOf } from '../world/groups'
import { nameOf } from '../world/people'

const PAGE = 20
const LONGEST_REMARK = 40

/** "3分12秒被抢光" */
function timeTaken(ms: number): string {
  const seconds = Math.max(1, Math.round(ms / 1000))
  const parts = [[Math.floor(seconds / 3600), '小时'], [Math.floor(seconds / 60) % 60, '分钟'], [seconds % 60, '秒']] as const
  return `${parts.filter(([count]) => count).slice(0, 2).map(part => part.join('')).join('')}被抢光`
}

export function redPacket(route: Routes) {
  route.get('/group/member/groupMemberCount', (call): GroupSize => {
    const { actor, fields } = call
    const groupId = fields.number('groupId')
    mustBeMember(actor.id, groupId)
    return { groupMemberCount: membersOf(groupId).length, uid: actor.id, avatar: avatarOf(call, actor.id), username: actor.name }
  })

  route.once.post('/redPacket/sendRedPacket', (call): number => {
    const { actor, fields } = call
    const groupId = fields.number('businessId')
    const [total, count, remark] = [givenSum(fields.text('gfPrice')), fields.number('packetNum'), fields.text('remark', '').trim()]
    // What can't be posted is seen by nobody.
    mayWriteInto(actor.id, groupId)
    if (count > membersOf(groupId).length)
      throw new Refusal(`红包个数不可超过${membersOf(groupId).length}个`)
    if (remark.length > LONGEST_REMARK)
      throw new Refusal(`留言不能超过${LONGEST_REMARK}个字`)
    const charge = () => chargePoints(call, total, { kind: POINTS.sentPacket, title: '发红包' }).sum.replace('-', '')
    return addPacket({ uid: actor.id, groupId, kind: fields.number('type'), total, count, remark, charge })
  })
  route.get('/redPacket/unposted', ({ actor }): UnpostedPacket[] => unposted(actor.id).map(({ id, groupId, remark }) => ({ id, businessId: groupId, remark })))

  route.get('/redPacket/getRedIsOver', ({ actor, fields }): Read<typeof packetState> =>
    ({ userIsDraw: stateFor(actor.id, packetFor(actor.id, fields.number('redPacketId'))) }))
  route.post('/redPacket/getRedPacket', ({ actor, fields }): void => drawShare(actor.id, fields.number('redPacketId')))

  route.get('/redPacket/redPacketDetail', (call): RedPacketDetail => {
    const { actor, fields } = call
    const { id, uid, remark, shares, total, time } = packetFor(actor.id, fields.number('redPacketId'))
    const draws = drawsOf(id)
    return {
      uid,
      avatar: avatarOf(call, uid),
      username: nameOf(uid),
      remark,
      userGetGfPrice: draws.find(draw => draw.uid === actor.id)?.sum ?? '0',
      packetNum: shares.length,
      getNum: draws.length,
      gfPrice: total,
      getGfPrice: sumText(draws.reduce((sum, draw) => sum.plus(draw.sum), new Big(0))),
      drawOverTime: draws.length >= shares.length ? timeTaken(draws.at(-1)!.time - time) : '',
    }
  })
  route.get('/redPacket/redPacketDetailList', (call): Read<typeof redPacketDraws> => {
    const { actor, fields } = call
    const { id, shares } = packetFor(actor.id, fields.number('redPacketId'))
    const draws = drawsOf(id)
    const page = fields.number('currentPage', 1)
    // One has the best luck, and who that is shows only when all is given out.
    const luckiest = draws.length < shares.length ? undefined : [...draws].sort((one, other) => new Big(other.sum).cmp(one.sum) || one.id - other.id)[0]
    return {
      totalElements: draws.length,
      content: draws.slice((page - 1) * PAGE, page * PAGE).map(draw => ({
        uid: draw.uid,
        avatar: avatarOf(call, draw.uid),
        username: nameOf(draw.uid),
        sectionGfPrice: draw.sum,
        drawTime: chinaTime(draw.time),
        isLuck: draw === luckiest,
      })),
    }
  })
}
