import type { Dynamic } from '../world/dynamics'
import type { Moment } from '../world/moments'
import type { UploadFolder } from '@/wire/upload'
import { dynamics } from '../world/dynamics'
import { moments } from '../world/moments'
import { findFile, removeFile } from './store'

type Post = Readonly<Moment | Dynamic>

const FOLDER: UploadFolder = 'album'

/** Returns the names of a post's pictures and videos, which the server has given them: a random id and an extension. */
const fileNamesIn = ({ content = [] }: Post): string[] => [...new Set(JSON.stringify(content).match(/[\da-f-]{36}[\w.]*/g))]

const postsByFileName = [moments.indexByEach(fileNamesIn), dynamics.indexByEach(fileNamesIn)]
const isUsedBy = (uid: number, name: string) => postsByFileName.some(postsWith => postsWith(name).some(post => post.uid === uid))

/**
 * Deletes the pictures and videos of deleted posts, so that nobody can open them by their URLs any more. Keeps those that
 * the author hasn't uploaded or still uses in another post, and all of a post that was forwarded to chats.
 */
export function removeFilesOfDeletedPosts(uid: number, deleted: Post[]): void {
  for (const name of deleted.filter(post => !('isForwarded' in post)).flatMap(fileNamesIn)) {
    const file = findFile(FOLDER, name)
    if (file?.uid === uid && !isUsedBy(uid, name))
      removeFile(file)
  }
}
