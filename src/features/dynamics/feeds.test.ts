import type { FeedCursor, FeedPage } from '@/api/dynamics'
import type { DynamicPost } from '@/wire/dynamics'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { usePostFeed } from './feeds'

const posts = (page: number, count = 20) => Array.from({ length: count }, (_, at) => ({ id: page * 100 + at }) as DynamicPost)

/** Creates a feed whose server sends each response only when the test calls `answer`. */
function slowFeed() {
  const asked: number[] = []
  const answers: (() => void)[] = []
  const load = ({ currentPage }: FeedCursor) => new Promise<FeedPage>((resolve) => {
    asked.push(currentPage)
    answers.push(() => resolve({ posts: posts(currentPage, currentPage === 2 ? 0 : 20), last: false, currentPage: currentPage + 1, total: 100 }))
  })
  const answer = async (at: number) => {
    answers[at]()
    await new Promise(resolve => setTimeout(resolve))
  }
  return { feed: effectScope().run(() => usePostFeed(load))!, asked, answer }
}

it('continues after an empty page, and only from the latest request\'s position', async () => {
  const { feed, asked, answer } = slowFeed()
  feed.loadOnce()
  await answer(0)
  feed.loadMore()
  await answer(1)
  await answer(2)
  expect(asked).toEqual([1, 2, 3])
  expect(feed.items.value).toHaveLength(40)
  // The fourth page is requested, then the feed is refreshed, and the response arrives last.
  feed.loadMore()
  feed.refresh()
  for (const at of [4, 5, 6, 3])
    await answer(at)
  feed.loadMore()
  expect(asked).toEqual([1, 2, 3, 4, 1, 2, 3, 4])
})

it('ends when the server starts again with the first posts', async () => {
  let asked = 0
  const feed = effectScope().run(() => usePostFeed(async ({ currentPage }) => {
    asked++
    return { posts: posts(currentPage % 2), last: false, currentPage: currentPage + 1, total: 40 }
  }))!
  await feed.refresh()
  await feed.loadMore()
  await feed.loadMore()
  expect([feed.items.value.length, feed.isComplete.value]).toEqual([40, true])
  const before = asked
  await feed.loadMore()
  expect(asked).toBe(before)
})

it('skips no post after others were removed', async () => {
  let onServer = Array.from({ length: 65 }, (_, id) => ({ id }) as DynamicPost)
  const feed = effectScope().run(() => usePostFeed(async ({ currentPage }) =>
    ({ posts: onServer.slice(currentPage * 20 - 20, currentPage * 20), last: false, currentPage: currentPage + 1, total: 65 })))!
  await feed.refresh()
  onServer = onServer.slice(20)
  feed.items.value = []
  await vi.waitFor(() => expect(feed.items.value).toHaveLength(20))
  for (const id of [23, 50]) {
    onServer = onServer.filter(post => post.id !== id)
    feed.remove(feed.items.value.find(post => post.id === id)!)
    await feed.loadMore()
    await feed.loadMore()
  }
  expect(feed.items.value.map(({ id }) => id)).toEqual(onServer.map(({ id }) => id))
})
