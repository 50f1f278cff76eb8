import type { MessageRow } from '../types'
import { readMarkup } from '@/common/texts/markup'
import { FORMAT } from '@/wire/formats'
import { packetIs } from '@/wire/packets'

/** Joined, left, renamed ...: what happened in a group, and the start of a friendship */
export const isNoticeLine = packetIs('groupEntered', 'groupLost', 'memberLeft', 'groupDisbanded', 'groupRenamed', 'groupAnnounced', 'groupHandedOver', 'membersJoined', 'managersNamed', 'managersDismissed', 'friendAccepted')
export const isRecalled = packetIs('recalled', 'groupRecalled')

/** Somebody said it: it stands in a bubble, and can be acted on. */
export const isSaid = (row: Pick<MessageRow, 'action' | 'format'>): boolean => !isNoticeLine(row) && !isRecalled(row) && row.format !== FORMAT.redPacketTaken

/** System and service notices, and robots, write with marks of their own. */
const hasMarks = packetIs('systemNotice', 'robotMessage', 'serviceNotice')

/** What a text says as it is shown */
export const wordsOf = (row: Pick<MessageRow, 'action' | 'content'>): string => hasMarks(row) ? readMarkup(row.content) : row.content
