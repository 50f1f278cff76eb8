import { nextId } from '../messaging/ids'
import { keep } from '../messaging/queues'
import { addUser } from '../signIn/accounts'
import { messages } from '../world/messages'
import { befriend, friendsOf, users } from '../world/people'

const TEXTS = ['好的', '晚点回你', '这张照片拍得真好', '明天见', '刚到家', '哈哈哈哈', '我看看日程再说', '路上堵车，会晚十分钟', '收到', '周末一起吃饭吧']
const APART_MS = 1000

/** A backlog of messages from `chats` friends, spread evenly; friends that are missing are made. */
export function fill(userId: number, chats: number, count: number): void {
  const peers = friendsOf(userId).map(friend => friend.fid).slice(0, chats)
  while (peers.length < chats) {
    const at = users.size + 1
    const peer = addUser({ name: `朋友${at}`, telephone: `+8617${String(at).padStart(9, '0')}`, portrait: at })
    befriend(userId, peer.id)
    peers.push(peer.id)
  }
  const start = Date.now() - count * APART_MS
  for (let at = 0; at < count; at++) {
    const [sender, timestamp, content] = [peers[at % peers.length], start + at * APART_MS, TEXTS[at % TEXTS.length]]
    const { id } = messages.add({ id: nextId(), action: '0', sender, receiver: userId, format: 0, content, title: '', timestamp })
    keep({ userId, kind: 'phone' }, { id, action: '0', sender: String(sender), receiver: String(userId), extra: '', title: '', content, format: 0, timestamp })
  }
}
