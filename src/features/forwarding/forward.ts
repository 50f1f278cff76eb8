import type { Recipient } from '@/data/messages/recipients'
import type { SocketPacket } from '@/wire/packet'
import { shallowReactive } from 'vue'
import { messageForward } from '@/api/message'
import { createRandomId, sameId } from '@/common/ids'
import { formatChatKey } from '@/data/chats/chatReference'
import { failEarlyReceiptsDuring } from '@/data/messages/readReceipts'
import { storeMessagesAndUpdateChats } from '@/data/messages/receive'
import { findEndedChatsAmong } from '@/data/messages/recipients'
import { database } from '@/db/currentDatabase'
import { openPageForResult } from '@/frame/navigation'
import { hint_text } from '@/frame/overlays'
import { retryEarlyReceipts } from '@/messaging/handling/unhandled'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'

/**
 * `forward` sends messages and cards to people and groups that the user picks. Any feature can use it in three lines:
 *
 *     const card = { format: FORMAT.merchant, content: JSON.stringify(merchant) }
 *     if (await forward(card))
 *       countShare()
 *
 * It opens the picker, which stays open until the server has accepted, and shows "转发成功". The text of a meeting's card
 * comes from `formatMeetingCard`.
 */
export interface ForwardedMessage {
  /** The kind of message: a value of `FORMAT` */
  format: number
  content: string
  extra?: string
}

/**
 * The recipients chosen so far, and the function that sends. Shared by the recipient picker and the pages that it opens
 */
export interface Forwarding {
  chosen: Map<string, Recipient>
  /** Sends to the chosen recipients. Returns whether anybody received the messages; rejects if the request fails. */
  send: () => Promise<boolean>
}

const namesOf = (people: Recipient[]) => people.map(({ alias, name }) => `“${alias || name}”`).join('、')

const ENDED_CHAT_REASONS: Record<string, string> = { group: '您已不在该群聊中', chat: '对方已不是您的好友' }

/** Creates the packet of a forwarded message, as if the user had written it in the recipient's chat. */
function toPacket({ type, id }: Recipient, { format, content }: ForwardedMessage, messageId: number, timestamp: number): SocketPacket {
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

/** Sends one message to all recipients in one request and stores it in their chats. Returns those who received it. */
async function sendToRecipients(message: ForwardedMessage, uuid: string, recipients: Recipient[], db: ReturnType<typeof database>): Promise<Recipient[]> {
  const receiver = recipients.map(one => ({ action: actionOf(one), id: one.id, age: 0 }))
  const { data } = await messageForward({ ...message, uuid, receiver })
  const deliveries = recipients.flatMap((recipient) => {
    const confirmation = data.find(({ action, id }) => sameId(action, actionOf(recipient)) && sameId(id, recipient.id))
    return confirmation ? [{ recipient, packet: toPacket(recipient, message, confirmation.mid, confirmation.timestamp) }] : []
  })
  // The messages have been sent, even if storing them here fails.
  await storeMessagesAndUpdateChats(deliveries.map(({ packet }) => packet), db).catch(error => console.error('forwarding', error))
  return deliveries.map(({ recipient }) => recipient)
}

/**
 * Returns a function that sends the messages and returns who didn't receive all of them. When called again, it sends
 * only what is missing.
 */
function createDelivery(messages: ForwardedMessage[]) {
  const db = database()
  const pendingMessages = messages.map(message => ({ message, uuid: createRandomId(), arrived: new Set<string>() }))
  return async (recipients: Recipient[]): Promise<Recipient[]> => {
    const findMissingRecipients = ({ arrived }: typeof pendingMessages[number]) => recipients.filter(one => !arrived.has(formatChatKey(one)))
    for (const pending of pendingMessages.filter(one => findMissingRecipients(one).length)) {
      const recipientsReached = await failEarlyReceiptsDuring(() => sendToRecipients(pending.message, pending.uuid, findMissingRecipients(pending), db))
      recipientsReached.forEach(one => pending.arrived.add(formatChatKey(one)))
      retryEarlyReceipts()
    }
    return [...new Set(pendingMessages.flatMap(findMissingRecipients))]
  }
}

/**
 * Lets the user pick recipients, sends them the messages in the given order, and shows the result. Returns whether
 * anybody received them.
 */
export async function forward(messages: ForwardedMessage | ForwardedMessage[]): Promise<boolean> {
  const chosen = shallowReactive(new Map<string, Recipient>())
  const deliver = createDelivery([messages].flat())

  async function sendToChosen(): Promise<boolean> {
    const recipients = [...chosen.values()]
    if (!recipients.length) {
      hint_text('请先选接收人')
      return false
    }
    const endedChats = await findEndedChatsAmong(recipients)
    if (endedChats.length) {
      // Deselects former contacts and groups, because the user couldn't: the picker may not list them any more.
      endedChats.forEach(one => chosen.delete(formatChatKey(one)))
      hint_text(`没有转发：${ENDED_CHAT_REASONS[endedChats[0].type]}，${namesOf(endedChats)}`)
      return false
    }
    const missedRecipients = await deliver(recipients)
    if (missedRecipients.length)
      hint_text(`${namesOf(missedRecipients)}没有收到`)
    else
      hint_text('转发成功', 'success')
    return missedRecipients.length < recipients.length
  }

  let latestResult = Promise.resolve(false)
  const forwarding: Forwarding = { chosen, send: () => latestResult = sendToChosen() }
  // If the user closes the picker while sending, the result still counts.
  return await openPageForResult<boolean>('/pages/dialog/repyList', {}, forwarding) ?? latestResult.catch(() => false)
}
