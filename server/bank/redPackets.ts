import type { Stored } from '../world/collection'
import Big from 'big.js'
import { parse } from '@/common/schema'
import { DAY_MS } from '@/common/time/time'
import { POINTS_CATEGORIES } from '@/wire/bank'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { DEFAULT_REMARK, RANDOM_SHARES, RED_PACKET_EMPTY, RED_PACKET_LIMITS, RED_PACKET_PICTURES, RED_PACKET_STATE, redPacketContent } from '@/wire/redPacket'
import { channel } from '../channel'
import { defineScheduledJob, now } from '../clock'
import { nextId, nextUniqueTime } from '../messaging/ids'
import { Refusal } from '../refusal'
import { defineCollection } from '../world/collection'
import { findMember } from '../world/groups'
import { nameOf, users } from '../world/people'
import { formatAmount } from './amounts'
import { pointsAccountOf } from './payPassword'
import { changePoints, refundPoints } from './points'
import { splitRandomly } from './splitRandomly'

export interface RedPacket extends Stored {
  uid: number
  groupId: number
  kind: number
  remark: string
  total: string
  /** The fee paid on top of the total */
  fee: string
  /** In points. Split when the red packet is created, and handed out in this order */
  shares: string[]
  time: number
  until: number
  /** Whether it was sent to its chat */
  posted?: boolean
  closed?: boolean
}

export interface TakenShare extends Stored {
  packet: number
  uid: number
  sum: string
  time: number
}

const redPackets = defineCollection<RedPacket>('redPackets')
export const redPacketsOf = redPackets.index(({ uid }) => uid)
const takenShares = defineCollection<TakenShare>('redPacketDraws')
const takenSharesIn = takenShares.index(({ packet }) => packet)
export const takenSharesOf = (packet: number): Readonly<TakenShare>[] => takenSharesIn(packet).sort((one, other) => one.id - other.id)

const REFUND = { kind: POINTS_CATEGORIES.sentPacket, title: '红包退款' }

/** Credits a share. If its receiver has no points account any more, the sender gets it back. */
function creditShare(uid: number, giver: number, sum: string): void {
  try {
    changePoints(uid, sum, { kind: POINTS_CATEGORIES.gotPacket, title: `收到${nameOf(giver)}的红包` })
  }
  catch (error) {
    if (!(error instanceof Refusal))
      throw error
    refundPoints(giver, sum, REFUND)
  }
}

const shareArrival = defineScheduledJob('redPacketShareArrives', (id: number) => {
  const { uid, sum, packet } = takenShares.get(id)!
  creditShare(uid, redPackets.get(packet)!.uid, sum)
})

/** Refunds what nobody has taken. The fee is refunded only if the red packet was never sent to the chat. */
const expiry = defineScheduledJob('redPacketExpires', (id: number) => {
  const { uid, shares, fee, posted, closed } = redPackets.get(id)!
  if (closed)
    return
  redPackets.change(id, { closed: true })
  const left = shares.slice(takenSharesOf(id).length).reduce((sum, share) => sum.plus(share), new Big(posted ? 0 : fee))
  if (left.gt(0))
    refundPoints(uid, formatAmount(left), REFUND)
})

/** Splits the total into shares; throws when a limit is exceeded, whatever the app has checked. */
function splitIntoShares(kind: number, total: Big, count: number): string[] {
  const { total: mostTotal, least, most, shares } = RED_PACKET_LIMITS
  const isWhole = Number.isInteger(count) && count > 0 && count <= shares
  if (!isWhole || total.gt(mostTotal) || total.lt(new Big(least).times(count)) || total.gt(new Big(most).times(count)))
    throw new Refusal('红包金额或个数有误')
  if (kind === RANDOM_SHARES)
    return splitRandomly(total.times(100).toNumber(), count).map(share => formatAmount(new Big(share).div(100)))
  const each = total.div(count)
  if (!each.eq(each.round(2)))
    throw new Refusal('红包金额或个数有误')
  return Array.from({ length: count }, () => formatAmount(each))
}

export function createRedPacket({ uid, groupId, kind, total, count, remark, charge }: Pick<RedPacket, 'uid' | 'groupId' | 'kind' | 'total' | 'remark'> & { count: number, charge: () => string }): number {
  const shares = splitIntoShares(kind, new Big(total), count)
  const fee = formatAmount(new Big(charge()).minus(total))
  const time = now()
  const { id } = redPackets.add({ uid, groupId, kind, total, fee, shares, remark: remark || DEFAULT_REMARK, time, until: time + DAY_MS })
  expiry.scheduleAt(time + DAY_MS, id)
  return id
}

/** Returns a red packet from one of the user's groups, or throws. */
export function getRedPacket(uid: number, id: number): Readonly<RedPacket> {
  const packet = redPackets.get(id)
  if (!packet || !findMember(packet.groupId, uid))
    throw new Refusal('红包不存在')
  return packet
}

export function redPacketStateFor(uid: number, { id, shares, until }: Readonly<RedPacket>): 0 | 1 | 2 | 3 {
  const taken = takenSharesOf(id)
  if (taken.some(draw => draw.uid === uid))
    return RED_PACKET_STATE.taken
  if (taken.length >= shares.length)
    return RED_PACKET_STATE.empty
  return until <= now() ? RED_PACKET_STATE.expired : RED_PACKET_STATE.open
}

/** Adds a notice to the chat that only sender and receiver see. */
function notifyShareTaken({ id, uid, groupId, shares }: Readonly<RedPacket>, getUid: number): void {
  const content = JSON.stringify({ redPacketId: id, sendUId: uid, getUid, sendUserName: nameOf(uid), getUserName: nameOf(getUid), isOver: takenSharesOf(id).length >= shares.length ? 1 : 0 })
  const news = { id: nextId(), timestamp: nextUniqueTime(), content, format: FORMAT.redPacketTaken, title: JSON.stringify({ name: nameOf(getUid) }) }
  for (const reader of new Set([uid, getUid]))
    channel.deliver(reader, { action: ACTION.groupMessage, sender: String(groupId), receiver: String(reader), extra: String(getUid), ...news })
}

/** Takes the next share of a red packet for a user. Does nothing if the user has one already. */
export function takeShare(uid: number, id: number): void {
  const packet = getRedPacket(uid, id)
  const state = redPacketStateFor(uid, packet)
  if (state === RED_PACKET_STATE.taken)
    return
  pointsAccountOf(uid)
  if (state === RED_PACKET_STATE.empty)
    throw new Refusal('手慢了，红包派完了', RED_PACKET_EMPTY, { code: RED_PACKET_EMPTY })
  if (state === RED_PACKET_STATE.expired || !packet.posted)
    throw new Refusal('红包已过期')
  const draw = takenShares.add({ packet: id, uid, sum: packet.shares[takenSharesOf(id).length], time: now() })
  shareArrival.scheduleAt(draw.time + DAY_MS, draw.id)
  notifyShareTaken(packet, uid)
}

/** A user's red packets that are paid for, but not sent to a chat yet */
export const unpostedRedPackets = (uid: number): Readonly<RedPacket>[] => redPacketsOf(uid).filter(({ posted, closed }) => !posted && !closed)

/**
 * Rebuilds a red packet message from the stored red packet. Throws unless the author has created it for this chat and
 * not sent it yet.
 */
export function rebuildRedPacketMessage(content: string, author: number, groupId: number): string {
  const given = parse(redPacketContent, content)
  const packet = given && redPackets.get(given.id)
  if (!packet || packet.uid !== author || packet.groupId !== groupId || packet.posted || packet.closed)
    throw new Refusal('无法发送该红包')
  return JSON.stringify({
    id: packet.id,
    title: packet.remark,
    is_red_open: RED_PACKET_STATE.open,
    action: Number(ACTION.groupMessage),
    red_bj: RED_PACKET_PICTURES,
    userInfo: { id: author, icon: `/file/user-icon/${author}`, name: users.get(author)!.name },
  })
}

/** Marks a red packet as sent; from now on it can be opened. */
export const markRedPacketSent = (content: string): void => void redPackets.change(parse(redPacketContent, content)!.id, { posted: true })
