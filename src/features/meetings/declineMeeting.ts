import type { MeetingRoomInfo } from '@/wire/livekit'
import { rejectMeet } from '@/api/livekit'
import { findCallRoomTag } from '@/data/messages/calls'
import { useUser } from '@/store/user'
import { createLivekitMessage } from './meetingRecords'

/**
 * Declines an invitation and adds the meeting to the list, where the user can still join it. Keeps the record of an
 * earlier participation. Works even if the server can't be reached or the meeting is over.
 */
export async function declineMeeting(info: MeetingRoomInfo): Promise<void> {
  const { tag, member } = info
  const { id, name } = useUser().user!
  await rejectMeet(tag).catch(error => console.debug('put off', error))
  if (!await findCallRoomTag(tag))
    await createLivekitMessage({ ...info, roomTag: tag, member: { [id]: name, ...member }, callTime: '00:00:00' })
}
