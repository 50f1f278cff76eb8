import type { EnterRoom } from './room'
import type { RoomNews } from '@/wire/meetingRoom'
import { readJson } from '@/common/json'
import { joinMediaServer } from '@/features/media/mediaServer'

/** The room on a media server */
export const enterLive: EnterRoom = async ({ token, own }, { news, lost, taken, ...listener }) => {
  const session = await joinMediaServer(token, {
    ...listener,
    data(text) {
      const read = readJson<RoomNews>(text)
      if (read)
        news(read)
    },
    lost: isReplaced => isReplaced ? taken() : lost(),
  })
  // By now the room's metadata has muted the user if everybody is muted.
  session.publish(own)
  return session
}
