import type { Moment } from '../world/moments'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { removeMoment, viewersOf } from '../world/moments'

/** A moment has come or gone for somebody. */
export function tellMoment(action: typeof ACTION.momentPosted | typeof ACTION.momentDeleted, id: number, uid: number): void {
  channel.deliver(uid, { action, sender: String(id), receiver: String(uid), timestamp: now() })
}

export function tellViewers(action: typeof ACTION.momentPosted | typeof ACTION.momentDeleted, moment: Readonly<Moment>): void {
  [moment.uid, ...viewersOf(moment)].forEach(uid => tellMoment(action, moment.id, uid))
}

/** Deletes a moment, also from the phones that have it. */
export function withdrawMoment(moment: Readonly<Moment>): void {
  tellViewers(ACTION.momentDeleted, moment)
  removeMoment(moment)
}
