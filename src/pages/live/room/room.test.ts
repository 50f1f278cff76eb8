/*
 * Checks the timing and placement rules of the live room's taps, danmaku, gift banners and chat
 * lines without mounting a component. Fake timers move the clock by hand, and composables run in
 * an effect scope, so that stopping it triggers their cleanup.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, shallowRef } from 'vue'
import { useGradualLines } from './chat/gradualLines'
import { createTapBatcher } from './createTapBatcher'
import { nextDanmakuTop } from './effects/danmakuTop'
import { useGiftBanners } from './effects/giftBanners'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('reports taps together, and taps on something else separately', () => {
  const handed: [string, number, number][] = []
  const start = Date.now()
  const taps = createTapBatcher(500, (thing: string, count) => handed.push([thing, count, Date.now() - start]))
  const tapAt = (ms: number, thing: string) => setTimeout(taps.tap, ms, thing)
  for (const ms of [0, 150, 400])
    tapAt(ms, 'rose')
  tapAt(1000, 'rose')
  // The cake ends the second rose batch at 1100, before its timer would at 1500, and starts its
  // own 500 ms.
  tapAt(1100, 'cake')
  vi.advanceTimersByTime(2000)
  taps.tap('crown')
  taps.finish()
  // Nothing is running any more, so this second call must not report the crown again.
  taps.finish()
  expect(handed).toEqual([['rose', 3, 500], ['rose', 1, 1100], ['cake', 1, 1600], ['crown', 1, 2000]])
})

// 0.085 gives 30, too near 0, so it moves down to 120. 0.43 gives 151, just over 50 away, and
// stays. 0.8 gives 280, where 370 would be too low, so it wraps to 70.
it.each([
  [0.085, 0, 120],
  [0.34, 100, 210],
  [0.43, 100, 151],
  [0.8, 300, 70],
])('separates the danmaku drawn at %d from the previous one at %i', (random, before, top) => {
  expect(nextDanmakuTop(random, before)).toBe(top)
})

it('counts repeated gifts in one banner, uses the lowest free banner for others and frees it 3 s after the last gift', () => {
  const scope = effectScope()
  const { banners, add } = scope.run(useGiftBanners)!
  const give = (userId: number, giftId: number, num = 1) => add({ userId, giftId, num, userName: `用户${userId}`, avatar: '' })
  const shown = () => banners.map(slot => slot ? `${slot.userId}/${slot.giftId} X${slot.count}` : '')
  give(1, 1)
  give(1, 2)
  give(2, 1)
  // All three banners are taken, so this gift is dropped.
  give(3, 1)
  expect(shown()).toEqual(['2/1 X1', '1/2 X1', '1/1 X1'])
  vi.advanceTimersByTime(2000)
  // Restarts the banner's 3050 ms, so it outlasts the other two, which end at 3050.
  give(1, 1, 5)
  vi.advanceTimersByTime(1050)
  expect(shown()).toEqual(['', '', '1/1 X6'])
  give(3, 1)
  vi.advanceTimersByTime(2000)
  expect(shown()).toEqual(['', '3/1 X1', ''])
  scope.stop()
  vi.advanceTimersByTime(5000)
  // Stopping the scope cleared the timer, so the banner stays.
  expect(shown()).toEqual(['', '3/1 X1', ''])
})

it('displays a large batch of messages within a second in steps, and a small one at once', async () => {
  const lines = shallowRef([1])
  const scope = effectScope()
  const shown = scope.run(() => useGradualLines(() => lines.value))!
  lines.value = [3, 2, 1]
  // The watcher runs asynchronously, so its first step is only visible after a tick.
  await nextTick()
  expect(shown.value).toEqual([3, 2, 1])
  lines.value = [...Array.from({ length: 80 }, (_, at) => 83 - at), ...lines.value]
  await nextTick()
  // 80 new lines make steps of 10: the first shows 13 down to 4 above the known ones.
  expect(shown.value[0]).toBe(13)
  vi.advanceTimersByTime(300)
  expect(shown.value[0]).toBe(43)
  vi.advanceTimersByTime(600)
  expect(shown.value).toEqual(lines.value)
  lines.value = Array.from({ length: 80 }, (_, at) => 500 - at)
  await nextTick()
  // No line is known, so ten new ones precede the old list, cut to 80.
  expect([shown.value.length, shown.value[0], shown.value[10]]).toEqual([80, 430, 83])
  vi.advanceTimersByTime(1000)
  expect(shown.value).toEqual(lines.value)
  scope.stop()
})
