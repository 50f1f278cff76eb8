/*
 * Handles red packets in groups: sending one, taking a share, and showing its state and who took
 * how much. Sending checks the group and the input first and leaves the charge to
 * `createRedPacket`. The routes that display a red packet load it with `getVisibleRedPacket` for
 * the current user, and the details are computed from the taken shares on each request.
 */
import type { Routes } from '../kernel'
import type { Infer } from '@/common/schema'
import type { GroupSize, RedPacketDetail, redPacketDraws, redPacketState, UnsentRedPacket } from '@/wire/redPacket'
import Big from 'big.js'
import { formatChinaTime } from '@/common/time/china'
import { POINTS_CATEGORIES } from '@/wire/bank'
import { MAX_REMARK_LENGTH } from '@/wire/redPacket'
import { ensurePositiveAmount, formatAmount } from '../bank/amounts'
import { verifyPasswordAndChargePoints } from '../bank/points'
import { createRedPacket, getVisibleRedPacket, redPacketStateFor, reserveRedPacketShare, takenSharesOf, unsentRedPacketsOf } from '../bank/redPackets'
import { avatarUrl } from '../files/urls'
import { ensureCanMessageGroup, ensureGroupMember } from '../messaging/posting'
import { Refusal } from '../refusal'
import { membersOf } from '../world/groups'
import { nameOf } from '../world/people'

const PAGE_SIZE = 20

/** Formats how long it took until all shares of a red packet were taken, such as "3分12秒被抢光". */
function formatTimeTaken(ms: number): string {
  // At least one second is shown, as a time of 0 would leave no part to display.
  const seconds = Math.max(1, Math.round(ms / 1000))
  const parts = [[Math.floor(seconds / 3600), '小时'], [Math.floor(seconds / 60) % 60, '分钟'], [seconds % 60, '秒']] as const
  // Drops zero parts and keeps the two largest of the rest. 3,725,000 ms are 3725 seconds, so 1
  // hour, 2 minutes and 5 seconds, shown as "1小时2分钟被抢光".
  return `${parts.filter(([count]) => count).slice(0, 2).map(part => part.join('')).join('')}被抢光`
}

export function redPacketRoutes(route: Routes) {
  route.get('/group/member/groupMemberCount', (request): GroupSize => {
    const { actor, fields } = request
    const groupId = fields.number('groupId')
    // Must come first, since the reply reveals the size of the group.
    ensureGroupMember(actor.id, groupId)
    return { groupMemberCount: membersOf(groupId).length, uid: actor.id, avatar: avatarUrl(request, actor.id), username: actor.name }
  })

  route.once.post('/redPacket/sendRedPacket', (request): number => {
    const { actor, fields } = request
    const groupId = fields.number('businessId')
    const [total, count, remark] = [ensurePositiveAmount(fields.text('gfPrice')), fields.number('packetNum'), fields.text('remark', '').trim()]
    // Checks before charging whether the user may write to the group: otherwise the user would pay for a red packet
    // that can't be sent.
    ensureCanMessageGroup(actor.id, groupId)
    // With more shares than members some could never be taken, as a member gets one at most.
    if (count > membersOf(groupId).length)
      throw new Refusal(`红包个数不可超过${membersOf(groupId).length}个`)
    if (remark.length > MAX_REMARK_LENGTH)
      throw new Refusal(`留言不能超过${MAX_REMARK_LENGTH}个字`)
    // Passed on as a function, so the password check and the charge happen when `createRedPacket`
    // calls it, not here. The returned sum loses its minus sign: "-10.10" becomes "10.10".
    const charge = () => verifyPasswordAndChargePoints(request, total, { kind: POINTS_CATEGORIES.sentPacket, title: '发红包' }).sum.replace('-', '')
    return createRedPacket({ uid: actor.id, groupId, kind: fields.number('type'), total, count, remark, charge })
  })
  route.get('/redPacket/unposted', ({ actor }): UnsentRedPacket[] => unsentRedPacketsOf(actor.id).map(({ id, groupId, remark }) => ({ id, businessId: groupId, remark })))

  route.get('/redPacket/getRedIsOver', ({ actor, fields }): Infer<typeof redPacketState> =>
    ({ userIsDraw: redPacketStateFor(actor.id, getVisibleRedPacket(actor.id, fields.number('redPacketId'))) }))
  route.post('/redPacket/getRedPacket', ({ actor, fields }): void => reserveRedPacketShare(actor.id, fields.number('redPacketId')))

  route.get('/redPacket/redPacketDetail', (request): RedPacketDetail => {
    const { actor, fields } = request
    const { id, uid, remark, shares, total, time } = getVisibleRedPacket(actor.id, fields.number('redPacketId'))
    const draws = takenSharesOf(id)
    // A user without a share gets "0". The time taken stays empty until the last share is gone;
    // then it is the time of the last draw minus that of the red packet, which relies on
    // `takenSharesOf` returning the draws in the order they were taken.
    return {
      uid,
      avatar: avatarUrl(request, uid),
      username: nameOf(uid),
      remark,
      userGetGfPrice: draws.find(draw => draw.uid === actor.id)?.sum ?? '0',
      packetNum: shares.length,
      getNum: draws.length,
      gfPrice: total,
      getGfPrice: formatAmount(draws.reduce((sum, draw) => sum.plus(draw.sum), new Big(0))),
      drawOverTime: draws.length >= shares.length ? formatTimeTaken(draws.at(-1)!.time - time) : '',
    }
  })
  route.get('/redPacket/redPacketDetailList', (request): Infer<typeof redPacketDraws> => {
    const { actor, fields } = request
    const { id, shares } = getVisibleRedPacket(actor.id, fields.number('redPacketId'))
    const draws = takenSharesOf(id)
    // Pages count from 1, so page 2 holds the draws at index 20 to 39.
    const page = fields.number('currentPage', 1)
    // The user with the largest share is marked only when all shares are taken.
    const luckiest = draws.length < shares.length ? undefined : [...draws].sort((one, other) => new Big(other.sum).cmp(one.sum) || one.id - other.id)[0]
    // The largest share is found among all draws, not only this page, and the lower id wins a tie.
    // Sorting a copy keeps `draws` in its order, while the copy still holds the same objects,
    // which the `===` comparison needs. While shares remain, `luckiest` is undefined and no draw
    // is marked.
    return {
      totalElements: draws.length,
      content: draws.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE).map(draw => ({
        uid: draw.uid,
        avatar: avatarUrl(request, draw.uid),
        username: nameOf(draw.uid),
        sectionGfPrice: draw.sum,
        drawTime: formatChinaTime(draw.time),
        isLuck: draw === luckiest,
      })),
    }
  })
}
