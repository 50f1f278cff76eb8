import { localId, number, string } from './definition'

/** Packets that the server has handed over for good. What stands here unhandled is taken up again at the next start. */
export const InboxTable = {
  name: 'Inbox',
  columns: {
    id: localId,
    messageId: number,
    action: string,
    /** JSON text; empty once it has been handled */
    packet: string,
    /** 1: a second delivery changes nothing any more. */
    handled: number,
    createtime: number,
  },
  uniqueTogether: ['messageId', 'action'],
} as const
