import type { MessageRow } from '../types'

/**
 * Identifies a message, and stays the same when the message gets its server id. Includes the author, because others may
 * use the same `uuid`.
 */
export type MessageKey = string | number
export const stableMessageKeyOf = ({ uuid, sender, extra, messageId }: Pick<MessageRow, 'uuid' | 'sender' | 'extra' | 'messageId'>): MessageKey =>
  uuid ? `${sender} ${extra} ${uuid}` : messageId
