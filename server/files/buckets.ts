import type { User } from '../world/people'
import type { UploadFolder } from '@/wire/upload'
import { ACTION } from '@/wire/packets'
import { MAX_AVATAR_PIXELS } from '@/wire/upload'
import { notifyFriendsOfProfileChange } from '../messaging/notifyFriends'
import { notifyGroup } from '../messaging/notifyGroup'
import { isScenePicture } from '../pictures/defaultPicture'
import { isGroupAdmin, membershipsOf, membersInGroupPicture, robots } from '../world/groups'
import { findFile } from './store'

interface Bucket {
  mayWrite(actor: Readonly<User>, name: string): boolean
  /**
   * Whether the folder holds only pictures that a new upload replaces under the same name, such as avatars. Browsers
   * may cache them only briefly.
   */
  isReplaceable?: boolean
  /** Maximum number of pixels of a picture in this folder, if lower than the usual limit */
  maxPixels?: number
  /** Tells the apps of users who see a replaced picture to load it again. */
  notify?(name: string): void
}

const ownPictureBucket: Bucket = { isReplaceable: true, mayWrite: (actor, name) => name === String(actor.id) }

/**
 * Creates a folder for files of all users. Nobody can replace another user's file, or use the name of a sample picture.
 */
const createSharedBucket = (bucket: string): [string, Bucket] => [bucket, {
  mayWrite: (actor, name) => !isScenePicture(name) && (findFile(bucket, name)?.uid ?? actor.id) === actor.id,
}]

/** Folders in which the app chooses the file names, with the rules for each */
export const buckets = new Map<string, Bucket>([
  ['user-icon', {
    ...ownPictureBucket,
    maxPixels: MAX_AVATAR_PIXELS,
    notify(name) {
      notifyFriendsOfProfileChange(Number(name), ACTION.pictureChanged)
      // A group without a picture of its own displays its first members' avatars, so a new avatar changes that, too.
      membershipsOf(Number(name)).filter(({ groupId, uid }) => membersInGroupPicture(groupId).some(one => one.uid === uid) && !findFile('group-icon', String(groupId))).forEach(({ groupId }) => notifyGroup(groupId, ACTION.groupPictureChanged))
    },
  }],
  ['user-banner', ownPictureBucket],
  ['moment-wallpaper', ownPictureBucket],
  ['group-icon', {
    isReplaceable: true,
    maxPixels: MAX_AVATAR_PIXELS,
    mayWrite: (actor, name) => isGroupAdmin(actor.id, Number(name)),
    notify: name => notifyGroup(Number(name), ACTION.groupPictureChanged),
  }],
  ['robot-logo', { isReplaceable: true, maxPixels: MAX_AVATAR_PIXELS, mayWrite: (actor, name) => robots.get(Number(name))?.uid === actor.id }],
  createSharedBucket('chat-space'),
  createSharedBucket('moment-space'),
])

/** Folders in which the server chooses the file names */
export const uploadFolders: readonly UploadFolder[] = ['album', 'complaint', 'storeOffline', 'evaluate', 'live', 'idea', 'liveGoods']
