import type { Stored } from './collection'
import { ACTION } from '@/wire/packets'
import { defineCollection } from './collection'

/** A packet on the message channel. `action`, `sender` and `receiver` are numbers, written as text. */
export interface Packet {
  id?: number
  action: string
  sender: string
  receiver: string
  extra?: string
  title?: string
  content?: string
  format?: number
  /** When the packet was sent, in milliseconds */
  timestamp: number
  uuid?: string
  [field: string]: unknown
}

/** A chat message, stored for history, read receipts and recalls */
export interface Message extends Stored {
  /**
   * Who has written to whom: `ACTION.message` is from user to user, `groupMessage` from user to group, `robotMessage`
   * from robot to group.
   */
  action: string
  sender: number
  /** The user or group that the message was sent to */
  receiver: number
  format: number
  content: string
  title: string
  timestamp: number
  /** An id that the app gives the message, so that a retry doesn't create a second one */
  uuid?: string
}

export const messages = defineCollection<Message>('messages')
/** Returns the same key for all messages of one chat: between two users, whoever writes, or in a group. */
export const chatKeyOf = ({ action, sender, receiver }: Pick<Message, 'action' | 'sender' | 'receiver'>) =>
  action === ACTION.message ? `user ${Math.min(sender, receiver)} ${Math.max(sender, receiver)}` : `group ${receiver}`
export const messagesOf = messages.index(chatKeyOf)
const messagesByUuid = messages.index(({ sender, uuid }) => uuid ? `${sender} ${uuid}` : '')
export const findMessageByUuid = (sender: number, uuid: string) => uuid ? messagesByUuid(`${sender} ${uuid}`).at(0) : undefined

/** A user has read a group message. */
export interface ReadReceipt extends Stored {
  messageId: number
  uid: number
}

export const readReceipts = defineCollection<ReadReceipt>('readings')
export const readReceiptsOf = readReceipts.index(reading => reading.messageId)
const receiptsByReader = readReceipts.index(({ messageId, uid }) => `${messageId} ${uid}`)
export const hasReadGroupMessage = (messageId: number, uid: number): boolean => receiptsByReader(`${messageId} ${uid}`).length > 0
