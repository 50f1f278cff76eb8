import type { MeetingRoomInfo } from '@/wire/livekit'
import { rejectMeet } from '@/api/livekit'
import { findCallRoomTag } from '@/data/messages/calls'
import { useUser } from '@/store/user'
import { createLivekitMessage } from './records'

/**
 * The user doesn't come now, and finds the meeting again in the list. What is kept of an earlier stay stays.
 * That takes nobody's leave: the meeting may be over, or out of reach.
 */
export async function putOff(info: MeetingRoomInfo): Promise<void> {
  const { tag, member } = info
  const { id, name } = useUser().user!
  await rejectMeet(tag).catch(error => console.debug('put off', error))
  if (!await findCallRoomTag(tag))
    await createLivekitMessage({ ...info, roomTag: tag, member: { [id]: name, ...member }, callTime: '00:00:00' })
}
