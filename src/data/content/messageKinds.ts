import type { MessageRow } from '../types'
import { markupToText } from '@/common/texts/markup'
import { FORMAT } from '@/wire/formats'
import { createPacketMatcher } from '@/wire/packets'

/** Whether a message is a notice about a group event or a new friendship */
export const isChatNotice = createPacketMatcher('groupEntered', 'groupLost', 'memberLeft', 'groupDisbanded', 'groupRenamed', 'groupAnnounced', 'groupHandedOver', 'membersJoined', 'managersNamed', 'managersDismissed', 'friendAccepted')
export const isRecalled = createPacketMatcher('recalled', 'groupRecalled')

/** Whether a message is shown as a line of notice, without bubble and menu, such as a recalled message */
export const isShownAsNotice = (row: Pick<MessageRow, 'action' | 'format'>): boolean => isChatNotice(row) || isRecalled(row) || row.format === FORMAT.redPacketTaken

/** Whether a message may contain simple HTML: notices from the server and messages of robots */
const mayContainHtml = createPacketMatcher('systemNotice', 'robotMessage', 'serviceNotice')

/** Returns the text of a message, without the HTML of notices and robots. Other messages are returned as typed. */
export const stripMessageHtml = (row: Pick<MessageRow, 'action' | 'content'>): string => mayContainHtml(row) ? markupToText(row.content) : row.content
