import type { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'

/** A moment has come or gone for somebody. */
export function tellMoment(action: typeof ACTION.momentPosted | typeof ACTION.momentDeleted, id: number, uid: number): void {
  channel.deliver(uid, { action, sender: String(id), receiver: String(uid), timestamp: now() })
}
