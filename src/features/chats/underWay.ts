import type { MessageRow } from '@/data/types'

/** Names of the messages that are being brought to the server */
export const underWay = new Set<string>()

/** A message marked as being sent that isn't in this list was cut off when the app ended. */
export const isUnderWay = ({ uuid }: Pick<MessageRow, 'uuid'>): boolean => underWay.has(uuid)
