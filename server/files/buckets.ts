import type { User } from '../world/people'
import type { UploadFolder } from '@/wire/upload'
import { ACTION } from '@/wire/packets'
import { MAX_AVATAR_PIXELS } from '@/wire/upload'
import { notifyFriendsOfProfileChange } from '../messaging/notifyFriends'
import { notifyMembers } from '../messaging/notifyMembers'
import { isScenePicture } from '../pictures/defaultPicture'
import { isGroupAdmin, membershipsOf, membersInPicture, robots } from '../world/groups'
import { findFile } from './store'

interface Bucket {
  mayWrite(actor: Readonly<User>, name: string): boolean
  /** Files in this folder are replaced under the same name, so browsers may cache them only briefly. */
  isReplaceable?: boolean
  /** Maximum number of pixels of a picture in this folder, if lower than usual */
  maxPixels?: number
  /** Tells the apps that display the picture to reload it. */
  notify?(name: string): void
}

const own: Bucket = { isReplaceable: true, mayWrite: (actor, name) => name === String(actor.id) }

/** A folder in which each name belongs to the user who used it first. Names of seeded pictures are reserved. */
const sharedBucket = (bucket: string): [string, Bucket] => [bucket, {
  mayWrite: (actor, name) => !isScenePicture(name) && (findFile(bucket, name)?.uid ?? actor.id) === actor.id,
}]

/** Folders in which the app chooses the file names */
export const buckets = new Map<string, Bucket>([
  ['user-icon', {
    ...own,
    maxPixels: MAX_AVATAR_PIXELS,
    notify(name) {
      notifyFriendsOfProfileChange(Number(name), ACTION.pictureChanged)
      // Groups without a picture display their members' avatars.
      membershipsOf(Number(name)).filter(({ groupId, uid }) => membersInPicture(groupId).some(one => one.uid === uid) && !findFile('group-icon', String(groupId))).forEach(({ groupId }) => notifyMembers(groupId, ACTION.groupPictureChanged))
    },
  }],
  ['user-banner', own],
  ['moment-wallpaper', own],
  ['group-icon', {
    isReplaceable: true,
    maxPixels: MAX_AVATAR_PIXELS,
    mayWrite: (actor, name) => isGroupAdmin(actor.id, Number(name)),
    notify: name => notifyMembers(Number(name), ACTION.groupPictureChanged),
  }],
  ['robot-logo', { isReplaceable: true, maxPixels: MAX_AVATAR_PIXELS, mayWrite: (actor, name) => robots.get(Number(name))?.uid === actor.id }],
  sharedBucket('chat-space'),
  sharedBucket('moment-space'),
])

/** Folders in which the server chooses the file names */
export const uploadFolders: readonly UploadFolder[] = ['album', 'complaint', 'storeOffline', 'evaluate', 'live', 'idea', 'liveGoods']
