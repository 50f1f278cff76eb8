import type { EnterMeetingRoom } from './meetingRoom'
import type { MeetingEvent } from '@/wire/meetingMessages'
import { readJson } from '@/common/json'
import { joinMediaServer } from '@/features/media/mediaServer'

export const enterMediaServerRoom: EnterMeetingRoom = async ({ token, own }, { event, lost, joinedElsewhere, ...listener }) => {
  const session = await joinMediaServer(token, {
    ...listener,
    data(text) {
      const read = readJson<MeetingEvent>(text)
      if (read)
        event(read)
    },
    lost: isReplaced => isReplaced ? joinedElsewhere() : lost(),
  })
  // Published only now: if everybody is muted, the room's metadata has muted the user by this time.
  session.publish(own)
  return session
}
