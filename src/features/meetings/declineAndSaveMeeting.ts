import type { MeetingRoomInfo } from '@/wire/livekit'
import { rejectMeet } from '@/api/livekit'
import { findCallRoomTag } from '@/data/messages/calls'
import { useUser } from '@/store/user'
import { createLivekitMessage } from './meetingRecords'

/**
 * Declines an invitation and saves the meeting in the user's list, where it can still be joined. Keeps the existing
 * record if the user has attended it before. Works even if the server can't be reached or the meeting is over.
 */
export async function declineAndSaveMeeting(info: MeetingRoomInfo): Promise<void> {
  const { tag, member } = info
  const { id, name } = useUser().user!
  await rejectMeet(tag).catch(error => console.debug('put off', error))
  if (!await findCallRoomTag(tag))
    await createLivekitMessage({ ...info, roomTag: tag, member: { [id]: name, ...member }, callTime: '00:00:00' })
}
