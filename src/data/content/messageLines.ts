import type { MessageRow } from '../types'
import { readMarkup } from '@/common/texts/markup'
import { FORMAT } from '@/wire/formats'

/** Joined, left, renamed, muted ...: what happened in a group, and the start of a friendship */
const NOTICES = new Set(['300', '301', '302', '303', '304', '305', '307', '311', '327', '328', '106'])
const RECALLED = new Set(['101', '310'])
/** Actions from here on belong to calls. */
const FIRST_CALL = 900

type Kind = Pick<MessageRow, 'action' | 'format'>

export const isNoticeLine = ({ action }: Kind): boolean => NOTICES.has(action)
export const isRecalled = ({ action }: Kind): boolean => RECALLED.has(action)
export const isCall = ({ action }: Kind): boolean => Number(action) >= FIRST_CALL

/** Somebody said it: it stands in a bubble, and can be acted on. */
export const isSaid = (row: Kind): boolean => !isNoticeLine(row) && !isRecalled(row) && row.format !== FORMAT.redPacketTaken

/** System and service notices, and robots, write with marks of their own. */
const WITH_MARKS = new Set(['2', '4', '5'])

/** What a text says as it is shown */
export const wordsOf = ({ action, content }: Pick<MessageRow, 'action' | 'content'>): string => WITH_MARKS.has(action) ? readMarkup(content) : content
