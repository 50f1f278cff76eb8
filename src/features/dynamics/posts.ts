import type { ShallowRef } from 'vue'
import type { DynamicCounts, DynamicPost, NewDynamic } from '@/wire/dynamics'
import { dynamicOperateSeveral, momentNewCollectCollect, momentNewDelMomentNew, momentNewLikeGiveLike, publishDynamic, transpond } from '@/api/dynamics'
import { sameId } from '@/common/ids'
import { onNews, raise } from '@/frame/news'
import { vibrateShort } from '@/platform/vibration'
import { readVideo } from '@/wire/dynamics'
import { FORMAT } from '@/wire/formats'
import { forward } from '../forwarding/forward'
import { setFollowed } from './follow'

declare module '@/frame/news' {
  interface News {
    /** How a post fares has changed. */
    dynamicChanged: { id: number } & Partial<DynamicCounts>
    dynamicDeleted: number
    /** The user has posted something. */
    publish_updates: void
    /** The signed-in user has liked, collected or deleted a post. */
    refresh_user_dynamics: void
  }
}

/** Keeps the posts of a list as they are now, whoever changes one: each is found by its number. */
export function followPosts(posts: ShallowRef<DynamicPost[]>): void {
  onNews('dynamicChanged', ({ id, ...changed }) => {
    if (posts.value.some(post => post.id === id))
      posts.value = posts.value.map(post => post.id === id ? { ...post, ...changed } : post)
  })
  onNews('authorShutOut', uid => posts.value = posts.value.filter(post => !sameId(post.uid, uid)))
  onNews('dynamicDeleted', id => posts.value = posts.value.filter(post => post.id !== id))
}

/** How often each post has changed on this device */
const changes = new Map<number, number>()
onNews('dynamicChanged', ({ id }) => changes.set(id, (changes.get(id) ?? 0) + 1))

/** Asks how a post fares now; when there is no answer it stays as it is shown. */
export async function refreshCounts(id: number): Promise<void> {
  const before = changes.get(id)
  const counts = await dynamicOperateSeveral(id).catch(() => undefined)
  // What the user did meanwhile is newer than what was on its way.
  if (counts && before === changes.get(id))
    raise('dynamicChanged', { id, ...counts })
}

const underWay = new Set<string>()

/** One request of a kind for each post at a time; the finger feels that it has begun. */
async function once(key: string, work: () => Promise<void>): Promise<void> {
  if (underWay.has(key))
    return
  underWay.add(key)
  vibrateShort()
  try {
    await work()
  }
  catch (error) {
    // Why a request failed the user has already read.
    if (!(error instanceof Error) || error.name !== 'ApiError')
      console.error(key, error)
  }
  finally {
    underWay.delete(key)
  }
}

export const like = ({ id, isLike }: DynamicPost) => once(`like ${id}`, async () => {
  raise('dynamicChanged', { id, ...await momentNewLikeGiveLike(id, !isLike) })
  raise('refresh_user_dynamics')
})

export const collect = ({ id, isCollect }: DynamicPost) => once(`collect ${id}`, async () => {
  raise('dynamicChanged', { id, ...await momentNewCollectCollect(id, !isCollect) })
  raise('refresh_user_dynamics')
})

export const followAuthor = ({ id, uid }: DynamicPost) => once(`follow ${uid}`, async () => {
  await setFollowed(uid, true)
  raise('dynamicChanged', { id, isFollow: true })
})

/** What a chat carries of a post. The viewer's own marks stay at home. */
export type DynamicCard = Pick<DynamicPost, 'id' | 'uid' | 'type' | 'username'> & { title: string, content: unknown }

export function cardOf({ id, uid, type, username, text, content }: DynamicPost): DynamicCard {
  return { id, uid, type, username, title: text, content: type === 'video' ? readVideo(content[0]) : content }
}

/** Sends a post into chats, and counts that once it has gone. */
export async function forwardPost(post: DynamicPost): Promise<void> {
  const content = JSON.stringify(cardOf(post))
  if (!await forward({ format: FORMAT.dynamic, content, extra: content }))
    return
  await once(`forward ${post.id}`, async () => raise('dynamicChanged', { id: post.id, transpondNum: await transpond(post.id) }))
}

export async function publishPost(post: NewDynamic): Promise<void> {
  await publishDynamic(post)
  raise('publish_updates')
  raise('refresh_user_dynamics')
}

export async function deletePost(id: number): Promise<void> {
  await momentNewDelMomentNew(id)
  raise('dynamicDeleted', id)
  raise('refresh_user_dynamics')
}

/** Somebody is followed or no longer, wherever that was done: each post on show says so. */
export function followAuthors(posts: ShallowRef<DynamicPost[]>): void {
  onNews('eachOther', uid => posts.value.filter(post => sameId(post.uid, uid)).forEach(({ id }) => refreshCounts(id)))
}
