import type { CallMemberMap } from '@/api/webrtc'
import type { CallRow } from '@/data/types'
import { readNames } from './group'

/** Meetings are kept beside the calls. */
export const MEETING = '600'

const STATUS: Record<string, { text: string, tone: 'good' | 'bad' | 'plain' }> = {
  912: { text: '已接通', tone: 'good' },
  913: { text: '已拒绝', tone: 'bad' },
  919: { text: '已取消', tone: 'plain' },
  4: { text: '未接听', tone: 'plain' },
  5: { text: '未接听', tone: 'plain' },
}

export const statusOf = ({ action }: Pick<CallRow, 'action'>) => STATUS[action]

export interface Attendee {
  id: number
  name: string
}

export const peopleOf = ({ memberList }: Pick<CallRow, 'memberList'>): CallMemberMap => readNames(memberList)
export const attendeesOf = (row: Pick<CallRow, 'memberList'>): Attendee[] => Object.entries(peopleOf(row)).map(([id, name]) => ({ id: Number(id), name }))

/** When a call began, and how long it was. Its record was written when it ended. */
export function spanOf({ callTime, createTime }: Pick<CallRow, 'callTime' | 'createTime'>): { begin: number, length: string } {
  const [hours, minutes, seconds] = /^(\d+):(\d\d):(\d\d)$/.exec(callTime)?.slice(1).map(Number) ?? []
  if (seconds === undefined)
    return { begin: createTime, length: callTime || '0分0秒' }
  return {
    begin: createTime - ((hours * 60 + minutes) * 60 + seconds) * 1000,
    length: `${hours * 60 + minutes}分${String(seconds).padStart(2, '0')}秒`,
  }
}
