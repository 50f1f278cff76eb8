import type { MessageRow } from '../types'

/** What stays the same from the moment that a message is written until it has the server's id. Others may use a name that is taken. */
export type MessageKey = string | number
export const keyOf = ({ uuid, sender, extra, messageId }: Pick<MessageRow, 'uuid' | 'sender' | 'extra' | 'messageId'>): MessageKey =>
  uuid ? `${sender} ${extra} ${uuid}` : messageId
