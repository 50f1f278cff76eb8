import type { ShallowRef } from 'vue'
import type { DynamicCounts, DynamicPost, NewDynamic } from '@/wire/dynamics'
import { dynamicOperateSeveral, momentNewCollectCollect, momentNewDelMomentNew, momentNewLikeGiveLike, publishDynamic, transpond } from '@/api/dynamics'
import { sameId } from '@/common/ids'
import { emitAppEvent, onAppEvent } from '@/frame/appEvents'
import { vibrateShort } from '@/platform/vibration'
import { parseVideoContent } from '@/wire/dynamics'
import { FORMAT } from '@/wire/formats'
import { forward } from '../forwarding/forward'
import { setFollowed } from './follow'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** A post's counts or the user's marks on it have changed. */
    dynamicChanged: { id: number } & Partial<DynamicCounts>
    dynamicDeleted: number
    /** The user has published a post. */
    publish_updates: void
    /** The user has liked, collected or deleted a post. */
    refresh_user_dynamics: void
  }
}

/** Keeps the posts of a list up to date when they're changed or deleted elsewhere. */
export function keepPostsUpdated(posts: ShallowRef<DynamicPost[]>): void {
  onAppEvent('dynamicChanged', ({ id, ...changed }) => {
    if (posts.value.some(post => post.id === id))
      posts.value = posts.value.map(post => post.id === id ? { ...post, ...changed } : post)
  })
  onAppEvent('authorBlocked', uid => posts.value = posts.value.filter(post => !sameId(post.uid, uid)))
  onAppEvent('dynamicDeleted', id => posts.value = posts.value.filter(post => post.id !== id))
}

/** How often each post has changed on this device */
const changes = new Map<number, number>()
onAppEvent('dynamicChanged', ({ id }) => changes.set(id, (changes.get(id) ?? 0) + 1))

/** Reloads a post's counts. Without a response the displayed ones stay. */
export async function refreshPostCounts(id: number): Promise<void> {
  const before = changes.get(id)
  const counts = await dynamicOperateSeveral(id).catch(() => undefined)
  // Ignores the response if the user has changed something meanwhile, because it's outdated.
  if (counts && before === changes.get(id))
    emitAppEvent('dynamicChanged', { id, ...counts })
}

const running = new Set<string>()

/** Runs an action unless the same one is still running for this post. Vibrates to confirm the tap. */
async function runOnce(key: string, work: () => Promise<void>): Promise<void> {
  if (running.has(key))
    return
  running.add(key)
  vibrateShort()
  try {
    await work()
  }
  catch (error) {
    // The user has already been told why a request failed.
    if (!(error instanceof Error) || error.name !== 'ApiError')
      console.error(key, error)
  }
  finally {
    running.delete(key)
  }
}

export const toggleLike = ({ id, isLike }: DynamicPost) => runOnce(`like ${id}`, async () => {
  emitAppEvent('dynamicChanged', { id, ...await momentNewLikeGiveLike(id, !isLike) })
  emitAppEvent('refresh_user_dynamics')
})

export const toggleBookmark = ({ id, isCollect }: DynamicPost) => runOnce(`collect ${id}`, async () => {
  emitAppEvent('dynamicChanged', { id, ...await momentNewCollectCollect(id, !isCollect) })
  emitAppEvent('refresh_user_dynamics')
})

export const followAuthor = ({ id, uid }: DynamicPost) => runOnce(`follow ${uid}`, async () => {
  await setFollowed(uid, true)
  emitAppEvent('dynamicChanged', { id, isFollow: true })
})

/** The part of a post that is sent to a chat, without the viewer's own marks */
export type DynamicCard = Pick<DynamicPost, 'id' | 'uid' | 'type' | 'username'> & { title: string, content: unknown }

export function createPostCard({ id, uid, type, username, text, content }: DynamicPost): DynamicCard {
  return { id, uid, type, username, title: text, content: type === 'video' ? parseVideoContent(content[0]) : content }
}

/** Forwards a post to chats, and then increases its share count. */
export async function forwardPost(post: DynamicPost): Promise<void> {
  const content = JSON.stringify(createPostCard(post))
  if (!await forward({ format: FORMAT.dynamic, content, extra: content }))
    return
  await runOnce(`forward ${post.id}`, async () => emitAppEvent('dynamicChanged', { id: post.id, transpondNum: await transpond(post.id) }))
}

export async function publishPost(post: NewDynamic): Promise<void> {
  await publishDynamic(post)
  emitAppEvent('publish_updates')
  emitAppEvent('refresh_user_dynamics')
}

export async function deletePost(id: number): Promise<void> {
  await momentNewDelMomentNew(id)
  emitAppEvent('dynamicDeleted', id)
  emitAppEvent('refresh_user_dynamics')
}

/** Updates the posts of a list when their author is followed or unfollowed elsewhere. */
export function keepFollowStateUpdated(posts: ShallowRef<DynamicPost[]>): void {
  onAppEvent('eachOther', uid => posts.value.filter(post => sameId(post.uid, uid)).forEach(({ id }) => refreshPostCounts(id)))
}
