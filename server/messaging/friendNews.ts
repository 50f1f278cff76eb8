import { channel } from '../channel'
import { now } from '../clock'
import { friendsOf } from '../world/people'

/** Something about a user that the friends' devices keep has changed. */
export function tellFriends(uid: number, action: '102' | '103' | '104', content = ''): void {
  for (const { fid } of friendsOf(uid))
    channel.deliver(fid, { action, sender: String(uid), receiver: String(fid), content, timestamp: now() })
}
