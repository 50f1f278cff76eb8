import type { MessageRow } from '@/data/types'

/** `uuid`s of the messages being sent to the server */
export const sendingMessages = new Set<string>()

/**
 * Whether the message is being sent. One that is stored as "loading" but isn't in this list was interrupted when the
 * app was closed.
 */
export const isBeingSent = ({ uuid }: Pick<MessageRow, 'uuid'>): boolean => sendingMessages.has(uuid)
