import type { CallMemberMap } from '@/wire/webrtc'
import { serverNow } from '@/common/time/serverTime'
import { findCallRoomTag, inserCall, updateCall } from '@/data/messages/calls'
import { database } from '@/db/currentDatabase'
import { ACTION } from '@/wire/packets'

/** The action of meeting records, which share a table with group calls */
export const MEETING_ACTION = ACTION.meetingRings

export interface MeetingRecord {
  /** The number with which people join the meeting */
  roomTag: string
  /** The host's user id */
  uid: number
  name: string
  /** The attendees, always including the host */
  member: CallMemberMap
  isUnread?: boolean
  /** How long the user attended, and when the user joined */
  callTime?: string
  enterTime?: string
  title?: string
  description?: string
  /** Only for scheduled meetings */
  dueTime?: string
}

/** Saves the record of a meeting. A user who leaves and returns still gets only one record. */
export async function createLivekitMessage({ roomTag, uid, name, member, isUnread, callTime = '', enterTime = '', title = '', description = '', dueTime = '' }: MeetingRecord): Promise<void> {
  const db = database()
  const existing = await findCallRoomTag(roomTag, db)
  // Some events don't contain the title and description: keeps the existing ones.
  const about = {
    title: title || existing?.title || '',
    description: description || existing?.description || '',
    dueTime: dueTime || existing?.dueTime || '',
  }
  const record = {
    ...about,
    receiver: db.userId,
    sender: uid,
    video: 0,
    audio: 0,
    type: about.dueTime ? 'order' : 'quick',
    content: '',
    memberList: JSON.stringify({ [uid]: name, ...member }),
    action: MEETING_ACTION,
    format: 0,
    unread: isUnread ? 1 : 0,
    extra: roomTag,
    enterTime,
    callTime,
    createTime: serverNow(),
  }
  if (existing)
    await updateCall(existing.id, record, db)
  else
    await inserCall(record, db)
}
