import type { Moment } from '../world/moments'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { removeFilesOfDeletedPosts } from '../files/postFiles'
import { momentAudienceOf, removeMoment } from '../world/moments'

/** Tells one user's app that a moment was posted or deleted, so that the app adds or removes it. */
function sendMomentPostedOrDeleted(action: typeof ACTION.momentPosted | typeof ACTION.momentDeleted, id: number, uid: number): void {
  channel.deliver(uid, { action, sender: String(id), receiver: String(uid), timestamp: now() })
}

/** Makes a user's app remove a moment that the user may no longer see. */
export const removeMomentFromUserApp = (id: number, uid: number): void => sendMomentPostedOrDeleted(ACTION.momentDeleted, id, uid)

/** Tells the author and everybody who may see a moment that it was posted or deleted. */
function notifyMomentViewers(action: typeof ACTION.momentPosted | typeof ACTION.momentDeleted, moment: Readonly<Moment>): void {
  [moment.uid, ...momentAudienceOf(moment)].forEach(uid => sendMomentPostedOrDeleted(action, moment.id, uid))
}

/** Tells the author and everybody who may see a moment that it was posted. */
export const notifyMomentPosted = (moment: Readonly<Moment>): void => notifyMomentViewers(ACTION.momentPosted, moment)

/** Deletes a moment with its files, also from the phones that have it. */
export function deleteMomentAndNotifyViewers(moment: Readonly<Moment>): void {
  notifyMomentViewers(ACTION.momentDeleted, moment)
  removeMoment(moment)
  removeFilesOfDeletedPosts(moment.uid, [moment])
}
