import type { Recipient } from '@/data/messages/recipients'
import type { SocketPacket } from '@/wire/packet'
import { shallowReactive } from 'vue'
import { messageForward } from '@/api/message'
import { sameId, uniqueName } from '@/common/ids'
import { chatCode } from '@/data/chats/chatKind'
import { expectReceipts } from '@/data/messages/readReceipts'
import { storeMessages } from '@/data/messages/receive'
import { goneAmong } from '@/data/messages/recipients'
import { database } from '@/db/session'
import { askPage } from '@/frame/navigation'
import { hint_text } from '@/frame/overlays'
import { takeUpEarly } from '@/messaging/handling/unfinished'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'

/**
 * Hands messages and cards on to people and groups that the user picks. Any feature does so in three lines:
 *
 *     const card = { format: FORMAT.merchant, content: JSON.stringify(merchant) }
 *     if (await forward(card))
 *       countShare()
 *
 * It opens the picker, which stays until the server has agreed, and says "转发成功". The text of a meeting's card comes
 * from `writeMeeting`.
 */
export interface Forwarded {
  /** Of `FORMAT` */
  format: number
  content: string
  extra?: string
}

/** What the picker and the pages behind it share: one choice, and one way to send. */
export interface Forwarding {
  chosen: Map<string, Recipient>
  /** Answers whether it is done. Rejects when the server refuses. */
  send: () => Promise<boolean>
}

const namesOf = (people: Recipient[]) => people.map(({ alias, name }) => `“${alias || name}”`).join('、')

const GONE: Record<string, string> = { group: '您已不在该群聊中', chat: '对方已不是您的好友' }

/** As if it had been written in that chat */
function toPacket({ type, id }: Recipient, { format, content }: Forwarded, messageId: number, timestamp: number): SocketPacket {
  const me = useUser().user!
  const inGroup = type === 'group'
  return {
    id: messageId,
    action: inGroup ? ACTION.groupMessage : ACTION.message,
    sender: inGroup ? id : me.id,
    receiver: inGroup ? me.id : id,
    extra: me.id,
    title: inGroup ? JSON.stringify({ name: me.name }) : '',
    format,
    content,
    timestamp,
    loading: 0,
  }
}

const actionOf = ({ type }: Recipient) => type === 'group' ? ACTION.groupMessage : ACTION.message

/** Sends one message to all of them in one request, and keeps it in the chats of those who got it. Answers these. */
async function post(message: Forwarded, uuid: string, recipients: Recipient[], db: ReturnType<typeof database>): Promise<Recipient[]> {
  const receiver = recipients.map(one => ({ action: actionOf(one), id: one.id, age: 0 }))
  const { data } = await messageForward({ ...message, uuid, receiver })
  const taken = recipients.flatMap((recipient) => {
    const answer = data.find(({ action, id }) => sameId(action, actionOf(recipient)) && sameId(id, recipient.id))
    return answer ? [{ recipient, packet: toPacket(recipient, message, answer.mid, answer.timestamp) }] : []
  })
  // The messages have been sent, even if storing them here fails.
  await storeMessages(taken.map(({ packet }) => packet), db).catch(error => console.error('forwarding', error))
  return taken.map(({ recipient }) => recipient)
}

/** Sends each message once to everybody, however often it has to be tried. Answers who didn't get all of them. */
function delivery(messages: Forwarded[]) {
  const db = database()
  const letters = messages.map(message => ({ message, uuid: uniqueName(), arrived: new Set<string>() }))
  return async (recipients: Recipient[]): Promise<Recipient[]> => {
    const missing = ({ arrived }: typeof letters[number]) => recipients.filter(one => !arrived.has(chatCode(one)))
    for (const letter of letters.filter(one => missing(one).length)) {
      const taken = await expectReceipts(() => post(letter.message, letter.uuid, missing(letter), db))
      taken.forEach(one => letter.arrived.add(chatCode(one)))
      takeUpEarly()
    }
    return [...new Set(letters.flatMap(missing))]
  }
}

/** Asks to whom, sends it there in the order given, and says so. Answers whether it went. */
export async function forward(what: Forwarded | Forwarded[]): Promise<boolean> {
  const chosen = shallowReactive(new Map<string, Recipient>())
  const deliver = delivery([what].flat())

  async function run(): Promise<boolean> {
    const recipients = [...chosen.values()]
    if (!recipients.length) {
      hint_text('请先选接收人')
      return false
    }
    const gone = await goneAmong(recipients)
    if (gone.length) {
      // People and groups that are gone may have left the list, and their ticks with them: the choice forgets them here.
      gone.forEach(one => chosen.delete(chatCode(one)))
      hint_text(`没有转发：${GONE[gone[0].type]}，${namesOf(gone)}`)
      return false
    }
    const missed = await deliver(recipients)
    if (missed.length)
      hint_text(`${namesOf(missed)}没有收到`)
    else
      hint_text('转发成功', 'success')
    return missed.length < recipients.length
  }

  let last = Promise.resolve(false)
  const forwarding: Forwarding = { chosen, send: () => last = run() }
  // Who turns back while it is being sent doesn't stop it.
  return await askPage<boolean>('/pages/dialog/repyList', {}, forwarding) ?? last.catch(() => false)
}
