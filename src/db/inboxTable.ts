import { localId, number, string } from './definition'

/** Packets confirmed to the server. Unhandled ones are retried at the next start. */
export const InboxTable = {
  name: 'Inbox',
  columns: {
    id: localId,
    messageId: number,
    action: string,
    /** JSON; empty once handled */
    packet: string,
    /** 1: a redelivery is ignored. */
    handled: number,
    createtime: number,
  },
  uniqueTogether: ['messageId', 'action'],
} as const
