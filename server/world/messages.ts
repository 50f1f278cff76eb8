import type { Stored } from './collection'
import { ACTION } from '@/wire/packets'
import { defineCollection } from './collection'

/** A packet on the message channel. Ids and the action are decimal strings. */
export interface Packet {
  id?: number
  action: string
  sender: string
  receiver: string
  extra?: string
  title?: string
  content?: string
  format?: number
  /** In milliseconds */
  timestamp: number
  uuid?: string
  [field: string]: unknown
}

/** A chat message, stored for history, read receipts and recalls */
export interface Message extends Stored {
  /** `ACTION.message`, `groupMessage` or `robotMessage` */
  action: string
  sender: number
  /** Id of a user or group */
  receiver: number
  format: number
  content: string
  title: string
  timestamp: number
  /** Set by the app, so that a retry doesn't create a second message */
  uuid?: string
}

export const messages = defineCollection<Message>('messages')
/** The index key of a message's chat: two users in either order, or a group */
export const chatKeyOf = ({ action, sender, receiver }: Pick<Message, 'action' | 'sender' | 'receiver'>) =>
  action === ACTION.message ? `user ${Math.min(sender, receiver)} ${Math.max(sender, receiver)}` : `group ${receiver}`
export const messagesOf = messages.index(chatKeyOf)
const sent = messages.index(({ sender, uuid }) => uuid ? `${sender} ${uuid}` : '')
export const findSentMessage = (sender: number, uuid: string) => uuid ? sent(`${sender} ${uuid}`).at(0) : undefined

/** A user has read a group message. */
export interface ReadReceipt extends Stored {
  messageId: number
  uid: number
}

export const readReceipts = defineCollection<ReadReceipt>('readings')
export const readReceiptsOf = readReceipts.index(reading => reading.messageId)
