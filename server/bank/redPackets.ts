import type { Stored } from '../world/collection'
import Big from 'big.js'
import { read } from '@/common/read'
import { DAY_MS } from '@/common/time/time'
import { POINTS } from '@/wire/bank'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { LUCKY, NOTHING_LEFT, PACKET, PACKET_LIMITS, PACKET_PICTURES, redPacketContent, USUAL_REMARK } from '@/wire/redPacket'
import { channel } from '../channel'
import { due, now } from '../clock'
import { nextId, nextTime } from '../messaging/ids'
import { Refusal } from '../refusal'
import { collection } from '../world/collection'
import { findMember } from '../world/groups'
import { nameOf, users } from '../world/people'
import { accountOf } from './payPassword'
import { creditPoints, movePoints } from './points'
import { luckyShares } from './shares'
import { sumText } from './sums'

export interface RedPacket extends Stored {
  uid: number
  groupId: number
  kind: number
  remark: string
  total: string
  /** What was paid for it beside the total */
  fee: string
  /** In points, fixed from the start; given out in this order */
  shares: string[]
  time: number
  until: number
  /** It stands in its chat. */
  posted?: boolean
  closed?: boolean
}

export interface Draw extends Stored {
  packet: number
  uid: number
  sum: string
  time: number
}

const packets = collection<RedPacket>('redPackets')
export const packetsOf = packets.index(({ uid }) => uid)
const draws = collection<Draw>('redPacketDraws')
const drawsBy = draws.index(({ packet }) => packet)
export const drawsOf = (packet: number): Readonly<Draw>[] => drawsBy(packet).sort((one, other) => one.id - other.id)

const back = { kind: POINTS.sentPacket, title: '红包退款' }

/** What goes to somebody who has no account any more goes back to who gave it. */
function credit(uid: number, giver: number, sum: string): void {
  try {
    movePoints(uid, sum, { kind: POINTS.gotPacket, title: `收到${nameOf(giver)}的红包` })
  }
  catch (error) {
    if (!(error instanceof Refusal))
      throw error
    creditPoints(giver, sum, back)
  }
}

const arrive = due('redPacketShareArrives', (id: number) => {
  const { uid, sum, packet } = draws.get(id)!
  credit(uid, packets.get(packet)!.uid, sum)
})

/** What nobody took goes back; the fee only when nobody could, for it never appeared. */
const expire = due('redPacketExpires', (id: number) => {
  const { uid, shares, fee, posted, closed } = packets.get(id)!
  if (closed)
    return
  packets.change(id, { closed: true })
  const left = shares.slice(drawsOf(id).length).reduce((sum, share) => sum.plus(share), new Big(posted ? 0 : fee))
  if (left.gt(0))
    creditPoints(uid, sumText(left), back)
})

/** What breaks a limit is refused, whatever the app has checked. */
function sharesOf(kind: number, total: Big, count: number): string[] {
  const { total: mostTotal, least, most, shares } = PACKET_LIMITS
  const isWhole = Number.isInteger(count) && count > 0 && count <= shares
  if (!isWhole || total.gt(mostTotal) || total.lt(new Big(least).times(count)) || total.gt(new Big(most).times(count)))
    throw new Refusal('红包金额或个数有误')
  if (kind === LUCKY)
    return luckyShares(total.times(100).toNumber(), count).map(share => sumText(new Big(share).div(100)))
  const each = total.div(count)
  if (!each.eq(each.round(2)))
    throw new Refusal('红包金额或个数有误')
  return Array.from({ length: count }, () => sumText(each))
}

export function addPacket({ uid, groupId, kind, total, count, remark, charge }: Pick<RedPacket, 'uid' | 'groupId' | 'kind' | 'total' | 'remark'> & { count: number, charge: () => string }): number {
  const shares = sharesOf(kind, new Big(total), count)
  const fee = sumText(new Big(charge()).minus(total))
  const time = now()
  const { id } = packets.add({ uid, groupId, kind, total, fee, shares, remark: remark || USUAL_REMARK, time, until: time + DAY_MS })
  expire.at(time + DAY_MS, id)
  return id
}

/** A packet of one of the asker's groups */
export function packetFor(uid: number, id: number): Readonly<RedPacket> {
  const packet = packets.get(id)
  if (!packet || !findMember(packet.groupId, uid))
    throw new Refusal('红包不存在')
  return packet
}

export function stateFor(uid: number, { id, shares, until }: Readonly<RedPacket>): 0 | 1 | 2 | 3 {
  const taken = drawsOf(id)
  if (taken.some(draw => draw.uid === uid))
    return PACKET.taken
  if (taken.length >= shares.length)
    return PACKET.empty
  return until <= now() ? PACKET.expired : PACKET.open
}

/** A line in the chat for the one who gave and the one who got, and for nobody else */
function tell({ id, uid, groupId, shares }: Readonly<RedPacket>, getUid: number): void {
  const content = JSON.stringify({ redPacketId: id, sendUId: uid, getUid, sendUserName: nameOf(uid), getUserName: nameOf(getUid), isOver: drawsOf(id).length >= shares.length ? 1 : 0 })
  const news = { id: nextId(), timestamp: nextTime(), content, format: FORMAT.redPacketTaken, title: JSON.stringify({ name: nameOf(getUid) }) }
  for (const reader of new Set([uid, getUid]))
    channel.deliver(reader, { action: ACTION.groupMessage, sender: String(groupId), receiver: String(reader), extra: String(getUid), ...news })
}

/** Takes the next share. Asked again by who has one, it is the same one. */
export function drawShare(uid: number, id: number): void {
  const packet = packetFor(uid, id)
  const state = stateFor(uid, packet)
  if (state === PACKET.taken)
    return
  accountOf(uid)
  if (state === PACKET.empty)
    throw new Refusal('手慢了，红包派完了', NOTHING_LEFT, { code: NOTHING_LEFT })
  if (state === PACKET.expired || !packet.posted)
    throw new Refusal('红包已过期')
  const draw = draws.add({ packet: id, uid, sum: packet.shares[drawsOf(id).length], time: now() })
  arrive.at(draw.time + DAY_MS, draw.id)
  tell(packet, uid)
}

/** Packets that are paid for, but stand in no chat */
export const unposted = (uid: number): Readonly<RedPacket>[] => packetsOf(uid).filter(({ posted, closed }) => !posted && !closed)

/** A message can only carry the author's own packet into its own chat, and once; who gives it the server says. */
export function truePacket(content: string, author: number, groupId: number): string {
  const given = read(redPacketContent, content)
  const packet = given && packets.get(given.id)
  if (!packet || packet.uid !== author || packet.groupId !== groupId || packet.posted || packet.closed)
    throw new Refusal('无法发送该红包')
  return JSON.stringify({
    id: packet.id,
    title: packet.remark,
    is_red_open: PACKET.open,
    action: Number(ACTION.groupMessage),
    red_bj: PACKET_PICTURES,
    userInfo: { id: author, icon: `/file/user-icon/${author}`, name: users.get(author)!.name },
  })
}

/** From now on it can be opened. */
export const markPosted = (content: string): void => void packets.change(read(redPacketContent, content)!.id, { posted: true })
