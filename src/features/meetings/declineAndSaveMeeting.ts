import type { MeetingRoomInfo } from '@/wire/livekit'
import { rejectMeet } from '@/api/livekit'
import { saveUnattendedMeeting } from './meetingRecords'

/**
 * Declines an invitation and saves the meeting in the user's list. Works even if the server can't be reached or the
 * meeting is over.
 */
export async function declineAndSaveMeeting(info: MeetingRoomInfo): Promise<void> {
  await rejectMeet(info.tag).catch(error => console.debug('put off', error))
  await saveUnattendedMeeting(info)
}
