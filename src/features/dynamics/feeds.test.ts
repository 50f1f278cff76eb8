import type { FeedPage, FeedPlace } from '@/api/dynamics'
import type { DynamicPost } from '@/wire/dynamics'
import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import { useFeed } from './feeds'

const posts = (page: number, count = 20) => Array.from({ length: count }, (_, at) => ({ id: page * 100 + at }) as DynamicPost)

/** A server whose answers come when the test says so */
function slowFeed() {
  const asked: number[] = []
  const answers: (() => void)[] = []
  const load = ({ currentPage }: FeedPlace) => new Promise<FeedPage>((resolve) => {
    asked.push(currentPage)
    answers.push(() => resolve({ posts: posts(currentPage, currentPage === 2 ? 0 : 20), last: false, currentPage: currentPage + 1, total: 100 }))
  })
  const answer = async (at: number) => {
    answers[at]()
    await new Promise(resolve => setTimeout(resolve))
  }
  return { feed: effectScope().run(() => useFeed(load))!, asked, answer }
}

it('goes on behind a part that holds nothing, and where the newest request has led', async () => {
  const { feed, asked, answer } = slowFeed()
  feed.begin()
  await answer(0)
  feed.more()
  await answer(1)
  await answer(2)
  expect(asked).toEqual([1, 2, 3])
  expect(feed.items.value).toHaveLength(40)
  // The fourth page is on its way when the feed is begun anew, and comes after all that was asked since.
  feed.more()
  feed.refresh()
  for (const at of [4, 5, 6, 3])
    await answer(at)
  feed.more()
  expect(asked).toEqual([1, 2, 3, 4, 1, 2, 3, 4])
})

it('ends where a server begins anew behind the last post', async () => {
  let asked = 0
  const feed = effectScope().run(() => useFeed(async ({ currentPage }) => {
    asked++
    return { posts: posts(currentPage % 2), last: false, currentPage: currentPage + 1, total: 40 }
  }))!
  await feed.refresh()
  await feed.more()
  await feed.more()
  expect([feed.items.value.length, feed.ended.value]).toEqual([40, true])
  const before = asked
  await feed.more()
  expect(asked).toBe(before)
})
