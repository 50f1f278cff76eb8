import type { Dynamic } from '../world/dynamics'
import type { Moment } from '../world/moments'
import type { UploadFolder } from '@/wire/upload'
import { dynamicsOf } from '../world/dynamics'
import { momentsOf } from '../world/moments'
import { findFile, removeFile } from './store'

type Post = Readonly<Moment | Dynamic>

const FOLDER: UploadFolder = 'album'

/** Returns the names of a post's pictures and videos, which the server has given them: a random id and an extension. */
const fileNamesIn = (posts: Post[]) => new Set(JSON.stringify(posts.map(({ content }) => content)).match(/[\da-f]{8}-[\w.-]+/g))

/**
 * Deletes the pictures and videos of deleted posts, so that nobody can open them by their URLs any more. Keeps those that
 * the author hasn't uploaded or still uses in another post, and all of a post that was forwarded to chats.
 */
export function removeFilesOfDeletedPosts(uid: number, deleted: Post[]): void {
  const usedNames = fileNamesIn([...momentsOf(uid), ...dynamicsOf(uid)])
  for (const name of fileNamesIn(deleted.filter(post => !('isForwarded' in post)))) {
    const file = findFile(FOLDER, name)
    if (file?.uid === uid && !usedNames.has(name))
      removeFile(file)
  }
}
