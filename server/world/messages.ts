import type { Stored } from './collection'
import { ACTION } from '@/wire/packets'
import { collection } from './collection'

/** What the channel carries. Ids and the action are decimal texts. */
export interface Packet {
  id?: number
  action: string
  sender: string
  receiver: string
  extra?: string
  title?: string
  content?: string
  format?: number
  /** Milliseconds */
  timestamp: number
  uuid?: string
  [field: string]: unknown
}

/** A chat message as the server keeps it for history, receipts and recalls. */
export interface Message extends Stored {
  /** `message`, `groupMessage` or `robotMessage` of `ACTION` */
  action: string
  sender: number
  /** A user, or the group */
  receiver: number
  format: number
  content: string
  title: string
  timestamp: number
  /** The app's own id of it: a message that is sent again is still one. */
  uuid?: string
}

export const messages = collection<Message>('messages')
/** One index entry a chat: two people in either order, or a group */
export const chatOf = ({ action, sender, receiver }: Pick<Message, 'action' | 'sender' | 'receiver'>) =>
  action === ACTION.message ? `user ${Math.min(sender, receiver)} ${Math.max(sender, receiver)}` : `group ${receiver}`
export const messagesOf = messages.index(chatOf)
const sent = messages.index(({ sender, uuid }) => uuid ? `${sender} ${uuid}` : '')
export const findSent = (sender: number, uuid: string) => uuid ? sent(`${sender} ${uuid}`).at(0) : undefined

/** Who has read what in groups */
export interface Reading extends Stored {
  messageId: number
  uid: number
}

export const readings = collection<Reading>('readings')
export const readingsOf = readings.index(reading => reading.messageId)
