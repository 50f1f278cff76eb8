import type { ShallowRef } from 'vue'
import type { DynamicCounts, DynamicPost, NewDynamic } from '@/wire/dynamics'
import { dynamicOperateSeveral, momentNewCollectCollect, momentNewDelMomentNew, momentNewLikeGiveLike, publishDynamic, transpond } from '@/api/dynamics'
import { sameId } from '@/common/ids'
import { emitAppEvent, onAppEvent } from '@/frame/appEvents'
import { vibrateShort } from '@/platform/vibration'
import { parseDynamicVideo } from '@/wire/dynamics'
import { FORMAT } from '@/wire/formats'
import { forward } from '../forwarding/forward'
import { setUserFollowed } from './follow'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** A post's counts have changed, or whether the user has liked or bookmarked it or follows its author. */
    dynamicChanged: { id: number } & Partial<DynamicCounts>
    dynamicDeleted: number
    /** The user has published a post. */
    publish_updates: void
    /** The user has published, liked, bookmarked or deleted a post, so the lists on their profile must be reloaded. */
    refresh_user_dynamics: void
  }
}

/**
 * Updates the posts of a list when they change elsewhere, or when the user follows or unfollows their author. Removes
 * posts that are deleted, and those of authors whose posts the user has hidden.
 */
export function keepPostsUpdated(posts: ShallowRef<DynamicPost[]>): void {
  onAppEvent('dynamicChanged', ({ id, ...changed }) => {
    if (posts.value.some(post => post.id === id))
      posts.value = posts.value.map(post => post.id === id ? { ...post, ...changed } : post)
  })
  onAppEvent('authorBlocked', uid => posts.value = posts.value.filter(post => !sameId(post.uid, uid)))
  onAppEvent('dynamicDeleted', id => posts.value = posts.value.filter(post => post.id !== id))
  onAppEvent('eachOther', uid => posts.value.filter(post => sameId(post.uid, uid)).forEach(({ id }) => refreshCountsOfPost(id)))
}

/** How often each post has changed on this device, by its id, to recognise outdated responses */
const changeCounts = new Map<number, number>()
onAppEvent('dynamicChanged', ({ id }) => changeCounts.set(id, (changeCounts.get(id) ?? 0) + 1))

/**
 * Reloads a post's counts, such as its likes, and updates them wherever the post is displayed. If the request fails,
 * nothing changes.
 */
export async function refreshCountsOfPost(id: number): Promise<void> {
  const changesBefore = changeCounts.get(id)
  const counts = await dynamicOperateSeveral(id).catch(() => undefined)
  // If the user has changed something meanwhile, for example liked the post, the response is outdated.
  if (counts && changesBefore === changeCounts.get(id))
    emitAppEvent('dynamicChanged', { id, ...counts })
}

const runningActions = new Set<string>()

/** Vibrates to confirm the tap, and runs an action on a post unless the same one is still running. */
async function runOnce(key: string, work: () => Promise<void>): Promise<void> {
  if (runningActions.has(key))
    return
  runningActions.add(key)
  vibrateShort()
  try {
    await work()
  }
  catch (error) {
    // The user has already seen the message of an `ApiError`.
    if (!(error instanceof Error) || error.name !== 'ApiError')
      console.error(key, error)
  }
  finally {
    runningActions.delete(key)
  }
}

export const togglePostLike = ({ id, isLike }: DynamicPost) => runOnce(`like ${id}`, async () => {
  emitAppEvent('dynamicChanged', { id, ...await momentNewLikeGiveLike(id, !isLike) })
  emitAppEvent('refresh_user_dynamics')
})

export const togglePostBookmark = ({ id, isCollect }: DynamicPost) => runOnce(`collect ${id}`, async () => {
  emitAppEvent('dynamicChanged', { id, ...await momentNewCollectCollect(id, !isCollect) })
  emitAppEvent('refresh_user_dynamics')
})

export const followAuthor = ({ id, uid }: DynamicPost) => runOnce(`follow ${uid}`, async () => {
  await setUserFollowed(uid, true)
  emitAppEvent('dynamicChanged', { id, isFollow: true })
})

/** What is sent to a chat when a post is forwarded: not its counts, nor whether the sender has liked it */
export type DynamicCard = Pick<DynamicPost, 'id' | 'uid' | 'type' | 'username'> & { title: string, content: unknown }

export function createPostCard({ id, uid, type, username, text, content }: DynamicPost): DynamicCard {
  return { id, uid, type, username, title: text, content: type === 'video' ? parseDynamicVideo(content[0]) : content }
}

/** Lets the user pick chats, sends the post to them, and then increases its share count. */
export async function forwardPostToChats(post: DynamicPost): Promise<void> {
  const content = JSON.stringify(createPostCard(post))
  if (!await forward({ format: FORMAT.dynamic, content, extra: content }))
    return
  await runOnce(`forward ${post.id}`, async () => emitAppEvent('dynamicChanged', { id: post.id, transpondNum: await transpond(post.id) }))
}

/** Publishes a post. Its pictures or video must be uploaded before; `content` contains their URLs. */
export async function publishUploadedPost(post: NewDynamic): Promise<void> {
  await publishDynamic(post)
  emitAppEvent('publish_updates')
  emitAppEvent('refresh_user_dynamics')
}

export async function deletePost(id: number): Promise<void> {
  await momentNewDelMomentNew(id)
  emitAppEvent('dynamicDeleted', id)
  emitAppEvent('refresh_user_dynamics')
}
