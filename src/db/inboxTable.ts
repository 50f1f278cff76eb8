import { integer, localId, string } from './definition'

/** Packets from the server: saved before they are confirmed, and retried until they have been handled */
export const InboxTable = {
  name: 'Inbox',
  columns: {
    id: localId,
    messageId: integer,
    action: string,
    /** The packet as JSON; empty once it has been handled */
    packet: string,
    /** 1: the packet has been handled, so redeliveries are ignored. */
    handled: integer,
    createtime: integer,
  },
  uniqueTogether: ['messageId', 'action'],
} as const
