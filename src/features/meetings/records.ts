import type { CallMemberMap } from '@/wire/webrtc'
import { serverNow } from '@/common/time/serverTime'
import { findCallRoomTag, inserCall, updateCall } from '@/data/messages/calls'
import { database } from '@/db/session'
import { ACTION } from '@/wire/packets'

/** Meetings are kept beside the calls of several. */
export const MEETING = ACTION.meetingRings

export interface MeetingFacts {
  /** The meeting's number */
  roomTag: string
  /** The host */
  uid: number
  name: string
  /** The attendees; the host is always one of them */
  member: CallMemberMap
  isUnread?: boolean
  /** How long the user was in it, and since when */
  callTime?: string
  enterTime?: string
  title?: string
  description?: string
  /** Only of a meeting that was booked */
  dueTime?: string
}

/** Writes a meeting down. One meeting is one record, however often the user comes back. */
export async function createLivekitMessage({ roomTag, uid, name, member, isUnread, callTime = '', enterTime = '', title = '', description = '', dueTime = '' }: MeetingFacts): Promise<void> {
  const db = database()
  const known = await findCallRoomTag(roomTag, db)
  // Not every report of the end says what the meeting was about.
  const about = {
    title: title || known?.title || '',
    description: description || known?.description || '',
    dueTime: dueTime || known?.dueTime || '',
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
    action: MEETING,
    format: 0,
    unread: isUnread ? 1 : 0,
    extra: roomTag,
    enterTime,
    callTime,
    createTime: serverNow(),
  }
  if (known)
    await updateCall(known.id, record, db)
  else
    await inserCall(record, db)
}
