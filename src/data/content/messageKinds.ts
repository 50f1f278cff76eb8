import type { MessageRow } from '../types'
import { markupToText } from '@/common/texts/markup'
import { FORMAT } from '@/wire/formats'
import { createPacketMatcher } from '@/wire/packets'

/** Notices about group events and new friendships */
export const isChatNotice = createPacketMatcher('groupEntered', 'groupLost', 'memberLeft', 'groupDisbanded', 'groupRenamed', 'groupAnnounced', 'groupHandedOver', 'membersJoined', 'managersNamed', 'managersDismissed', 'friendAccepted')
export const isRecalled = createPacketMatcher('recalled', 'groupRecalled')

/** Whether the message is shown in a bubble and has a menu */
export const hasBubble = (row: Pick<MessageRow, 'action' | 'format'>): boolean => !isChatNotice(row) && !isRecalled(row) && row.format !== FORMAT.redPacketTaken

/** System notices and robots can use markup. */
const hasMarkup = createPacketMatcher('systemNotice', 'robotMessage', 'serviceNotice')

/** The displayed text of a message, without markup */
export const displayedTextOf = (row: Pick<MessageRow, 'action' | 'content'>): string => hasMarkup(row) ? markupToText(row.content) : row.content
