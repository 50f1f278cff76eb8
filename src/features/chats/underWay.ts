import type { MessageRow } from '@/data/types'

/** Names of the messages that are being brought to the server */
export const underWay = new Set<string>()

/** What isn't under way and says so was cut off by the end of the app. */
export const isUnderWay = ({ uuid }: Pick<MessageRow, 'uuid'>): boolean => underWay.has(uuid)
