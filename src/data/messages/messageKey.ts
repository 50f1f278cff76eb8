import type { MessageRow } from '../types'

/** Identifies a message before and after it gets the server's id. Includes the author, because others may use the same `uuid`. */
export type MessageKey = string | number
export const messageKeyOf = ({ uuid, sender, extra, messageId }: Pick<MessageRow, 'uuid' | 'sender' | 'extra' | 'messageId'>): MessageKey =>
  uuid ? `${sender} ${extra} ${uuid}` : messageId
