/*
 * Delivers a changed picture, name or motto to each friend of the user, in a separate packet that
 * names that friend as receiver.
 */
import type { Action } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { friendsOf } from '../world/people'

export function notifyFriendsOfProfileChange(uid: number, action: Action<'pictureChanged' | 'nameChanged' | 'mottoChanged'>, content = ''): void {
  for (const { fid } of friendsOf(uid))
    channel.deliver(fid, { action, sender: String(uid), receiver: String(fid), content, timestamp: now() })
}
