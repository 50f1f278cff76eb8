import type { JoinMeetingRoom } from './meetingRoom'
import type { MeetingEvent } from '@/wire/meetingMessages'
import { tryParseJson } from '@/common/json'
import { joinMediaServer } from '@/features/media/mediaServer'

export const joinMeetingOnMediaServer: JoinMeetingRoom = async ({ token, own }, { event, lost, joinedElsewhere, removed, ...listener }) => {
  const session = await joinMediaServer(token, {
    ...listener,
    data(text) {
      const meetingEvent = tryParseJson<MeetingEvent>(text)
      if (meetingEvent)
        event(meetingEvent)
    },
    lost(reason) {
      if (reason === 'replaced')
        joinedElsewhere()
      else if (reason === 'removed')
        removed()
      else
        lost()
    },
  })
  // Publishes the user's devices only after joining: if the host has muted everybody, the meeting's metadata has turned
  // the microphone off by now.
  session.publish(own)
  return session
}
