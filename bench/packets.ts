import type { SocketPacket } from '../src/wire/packet'

/**
 * The user of the measured pages, and the id of the first sender. Senders with even ids are people, with odd ids
 * groups.
 */
export const USER_ID = 7
export const FIRST_SENDER_ID = 1000

let lastId = 0
export const lastCreatedId = () => lastId

/** Creates the next message of a sender. Times are ascending. */
export function createNextPacket(peer: number): SocketPacket {
  const id = ++lastId
  const inGroup = peer % 2 === 1
  return {
    id,
    action: inGroup ? '3' : '0',
    sender: String(peer),
    receiver: String(USER_ID),
    extra: inGroup ? String(FIRST_SENDER_ID + id % 50) : '',
    title: '{"name":"韩梅梅"}',
    content: `今天晚上一起吃饭吗？我们在老地方见面，记得带伞 ${id}`,
    format: 0,
    createTime: 1_700_000_000_000 + id * 500,
  }
}
