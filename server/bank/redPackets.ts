import type { Stored } from '../world/collection'
import Big from 'big.js'
import { tryParseWithSchema } from '@/common/schema'
import { DAY_MS } from '@/common/time/time'
import { POINTS_CATEGORIES } from '@/wire/bank'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { DEFAULT_REMARK, RANDOM_SHARES, RED_PACKET_EMPTY, RED_PACKET_LIMITS, RED_PACKET_PICTURES, RED_PACKET_STATE, redPacketContent } from '@/wire/redPacket'
import { channel } from '../channel'
import { defineDelayedJob, now } from '../clock'
import { nextId, nextUniqueTime } from '../messaging/ids'
import { Refusal } from '../refusal'
import { defineCollection } from '../world/collection'
import { findGroupMember } from '../world/groups'
import { nameOf, users } from '../world/people'
import { formatAmount } from './amounts'
import { getPointsAccountOrThrow } from './payPassword'
import { changePoints, creditPoints } from './points'
import { splitRandomly } from './splitRandomly'

export interface RedPacket extends Stored {
  uid: number
  groupId: number
  kind: number
  remark: string
  total: string
  /** The fee paid on top of the total */
  fee: string
  /**
   * How many points each share has. The total is split when the red packet is created, and shares are taken in this
   * order.
   */
  shares: string[]
  time: number
  until: number
  /** Whether the red packet was sent to its group. Before that it's paid, but can't be opened. */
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
const takenSharesByPacket = takenShares.index(({ packet }) => packet)
export const takenSharesOf = (packet: number): Readonly<TakenShare>[] => takenSharesByPacket(packet).sort((one, other) => one.id - other.id)

const REFUND = { kind: POINTS_CATEGORIES.sentPacket, title: '红包退款' }

/** Credits a share. If its receiver has no points account any more, the sender gets it back. */
function creditShare(uid: number, sender: number, sum: string): void {
  try {
    changePoints(uid, sum, { kind: POINTS_CATEGORIES.gotPacket, title: `收到${nameOf(sender)}的红包` })
  }
  catch (error) {
    if (!(error instanceof Refusal))
      throw error
    creditPoints(sender, sum, REFUND)
  }
}

const shareArrival = defineDelayedJob('redPacketShareArrives', (id: number) => {
  const { uid, sum, packet } = takenShares.get(id)!
  creditShare(uid, redPackets.get(packet)!.uid, sum)
})

/**
 * Closes a red packet after a day, and refunds the shares that nobody has taken. The fee is refunded only if the red
 * packet was never sent.
 */
const expiry = defineDelayedJob('redPacketExpires', (id: number) => {
  const { uid, shares, fee, posted, closed } = redPackets.get(id)!
  if (closed)
    return
  redPackets.change(id, { closed: true })
  const left = shares.slice(takenSharesOf(id).length).reduce((sum, share) => sum.plus(share), new Big(posted ? 0 : fee))
  if (left.gt(0))
    creditPoints(uid, formatAmount(left), REFUND)
})

/**
 * Splits a red packet's total into equal or random shares. Throws when it exceeds a limit or can't be split equally.
 */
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

/** Finds a red packet by its id. Throws when there is none, or when the user isn't in the group that it was sent to. */
export function getVisibleRedPacket(uid: number, id: number): Readonly<RedPacket> {
  const packet = redPackets.get(id)
  if (!packet || !findGroupMember(packet.groupId, uid))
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

/** Adds a notice to the group chat that a share was taken. Only the sender and the receiver of the share get it. */
function notifyShareTaken({ id, uid, groupId, shares }: Readonly<RedPacket>, getUid: number): void {
  const content = JSON.stringify({ redPacketId: id, sendUId: uid, getUid, sendUserName: nameOf(uid), getUserName: nameOf(getUid), isOver: takenSharesOf(id).length >= shares.length ? 1 : 0 })
  const notice = { id: nextId(), timestamp: nextUniqueTime(), content, format: FORMAT.redPacketTaken, title: JSON.stringify({ name: nameOf(getUid) }) }
  for (const reader of new Set([uid, getUid]))
    channel.deliver(reader, { action: ACTION.groupMessage, sender: String(groupId), receiver: String(reader), extra: String(getUid), ...notice })
}

/**
 * Takes the next share of a red packet for a user, who gets the points a day later. Does nothing if the user has a
 * share already; throws when none is left.
 */
export function reserveRedPacketShare(uid: number, id: number): void {
  const packet = getVisibleRedPacket(uid, id)
  const state = redPacketStateFor(uid, packet)
  if (state === RED_PACKET_STATE.taken)
    return
  getPointsAccountOrThrow(uid)
  if (state === RED_PACKET_STATE.empty)
    throw new Refusal('手慢了，红包派完了', RED_PACKET_EMPTY, { code: RED_PACKET_EMPTY })
  if (state === RED_PACKET_STATE.expired || !packet.posted)
    throw new Refusal('红包已过期')
  const draw = takenShares.add({ packet: id, uid, sum: packet.shares[takenSharesOf(id).length], time: now() })
  shareArrival.scheduleAt(draw.time + DAY_MS, draw.id)
  notifyShareTaken(packet, uid)
}

/** A user's red packets that are paid for, but not sent to their group yet */
export const unsentRedPacketsOf = (uid: number): Readonly<RedPacket>[] => redPacketsOf(uid).filter(({ posted, closed }) => !posted && !closed)

/**
 * Creates the content of a red packet message from the stored red packet, whatever the app has sent. Throws unless the
 * author has created the red packet for this group and not sent it yet.
 */
export function rebuildRedPacketContent(content: string, author: number, groupId: number): string {
  const parsedContent = tryParseWithSchema(redPacketContent, content)
  const packet = parsedContent && redPackets.get(parsedContent.id)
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

/** Marks the red packet in a message as sent; from now on it can be opened. */
export const markRedPacketSent = (content: string): void => void redPackets.change(tryParseWithSchema(redPacketContent, content)!.id, { posted: true })
