import type { SocketPacket } from '../src/wire/packet'

/** The user of the measured pages, and the first of those who write to them: even ids are people, odd ones groups. */
export const ME = 7
export const FIRST_PEER = 1000

let lastId = 0
export const latestId = () => lastId

/** The next message of a peer, in the order of time */
export function nextPacket(peer: number): SocketPacket {
  const id = ++lastId
  const inGroup = peer % 2 === 1
  return {
    id,
    action: inGroup ? '3' : '0',
    sender: String(peer),
    receiver: String(ME),
    extra: inGroup ? String(FIRST_PEER + id % 50) : '',
    title: '{"name":"韩梅梅"}',
    content: `今天晚上一起吃饭吗？我们在老地方见面，记得带伞 ${id}`,
    format: 0,
    createTime: 1_700_000_000_000 + id * 500,
  }
}
