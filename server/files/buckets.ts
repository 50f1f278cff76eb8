import type { User } from '../world/people'
import type { UploadFolder } from '@/wire/upload'
import { ACTION } from '@/wire/packets'
import { FACE_POINTS } from '@/wire/upload'
import { tellFriends } from '../messaging/friendNews'
import { tellMembers } from '../messaging/groupNews'
import { isDrawn } from '../pictures/drawn'
import { leads, membershipsOf, robots, shownMembers } from '../world/groups'
import { findFile } from './store'

interface Bucket {
  mayWrite(actor: Readonly<User>, name: string): boolean
  /** Its files are replaced now and then: a picture of somebody, kept under his id. */
  changes?: boolean
  /** Of such a picture, where it may have fewer than others */
  mostPoints?: number
  /** Tells those who have the earlier picture. */
  tell?(name: string): void
}

const own: Bucket = { changes: true, mayWrite: (actor, name) => name === String(actor.id) }

/** A name belongs to whoever used it first; the first world's pictures are nobody's. */
const fresh = (bucket: string): [string, Bucket] => [bucket, {
  mayWrite: (actor, name) => !isDrawn(name) && (findFile(bucket, name)?.uid ?? actor.id) === actor.id,
}]

/** Where files go that the app names */
export const buckets = new Map<string, Bucket>([
  ['user-icon', {
    ...own,
    mostPoints: FACE_POINTS,
    tell(name) {
      tellFriends(Number(name), ACTION.pictureChanged)
      // Groups without a picture of their own show the faces of their members.
      membershipsOf(Number(name)).filter(({ groupId, uid }) => shownMembers(groupId).some(one => one.uid === uid) && !findFile('group-icon', String(groupId))).forEach(({ groupId }) => tellMembers(groupId, ACTION.groupPictureChanged))
    },
  }],
  ['user-banner', own],
  ['moment-wallpaper', own],
  ['group-icon', {
    changes: true,
    mostPoints: FACE_POINTS,
    mayWrite: (actor, name) => leads(actor.id, Number(name)),
    tell: name => tellMembers(Number(name), ACTION.groupPictureChanged),
  }],
  ['robot-logo', { changes: true, mostPoints: FACE_POINTS, mayWrite: (actor, name) => robots.get(Number(name))?.uid === actor.id }],
  fresh('chat-space'),
  fresh('moment-space'),
])

/** Where files go that the server names */
export const folders: readonly UploadFolder[] = ['album', 'complaint', 'storeOffline', 'evaluate', 'live', 'idea', 'liveGoods']
