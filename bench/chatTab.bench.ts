/*
 * Compares an account with 20 chats to one with 5,000, and checks that the long list stays cheap.
 * Both pages stay open while their start times are measured in turn. The large one is then
 * scrolled to get the CPU time per frame and the number of rows, and finally flooded with messages
 * to count list updates per frame. Scrolling comes before the flood, which first returns the list
 * to its top.
 */
import type { Page } from '@playwright/test'
import type { BuiltApp } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { FRAME_MS } from './frameTime'
import { measureMedians } from './measureMedians'
import { addStartTimeScript, measureStart, waitUntilChatListSaved } from './startTime'

const FEW = 20
const MANY = 5000
const MAX_ROWS = 60
const BURST_SIZE = 100
const SCROLL_MS = 2000

/** Opens the app and waits until all chats of the backlog are listed. */
async function openChatTab({ openBrowserWithBacklog }: BuiltApp, friends: number) {
  const { context, userId } = await openBrowserWithBacklog(friends)
  const page = await context.newPage()
  await addStartTimeScript(page)
  await page.goto('/')
  await waitUntilChatListSaved(page, friends)
  return { page, userId }
}

/**
 * Measures the main thread's work per frame while the chat list scrolls fast. CPU time is used, so that other programs
 * don't affect it.
 */
async function measureScrolling(page: Page): Promise<{ work: number, rows: number }> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const readCpuTime = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    // The metric is a running total in seconds. Only the difference between two readings says
    // something about the scrolling.
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  const before = await readCpuTime()
  const { frames, rows } = await page.evaluate(duration => new Promise<{ frames: number, rows: number }>((resolve) => {
    const scroller = document.querySelector('[role=tabpanel] ul')!.parentElement!
    const start = performance.now()
    let frames = 0
    let rows = 0
    const frame = () => {
      if (performance.now() - start > duration)
        return resolve({ frames, rows })
      frames++
      // Moves by a fixed step per frame: at 60 frames per second, 2 seconds cover about 7,200 px.
      // New rows must keep coming in, while `rows` keeps the highest number that existed at once.
      scroller.scrollTop += 60
      rows = Math.max(rows, document.querySelectorAll('[role=tabpanel] li').length)
      requestAnimationFrame(frame)
    }
    requestAnimationFrame(frame)
  }), SCROLL_MS)
  // For example, 480 ms of CPU time over 120 frames is 4 ms of work per frame.
  return { work: (await readCpuTime() - before) / frames, rows }
}

/** Returns the maximum number of list updates within one frame while many messages arrive. */
async function countRedraws({ dev }: BuiltApp, page: Page, userId: number): Promise<number> {
  // The scrolling left the list far from its top. The pause lets the updates caused by this jump
  // finish before counting starts.
  await page.evaluate(() => void (document.querySelector('[role=tabpanel] ul')!.parentElement!.scrollTop = 0))
  await page.waitForTimeout(1000)
  await page.evaluate(() => {
    const list = document.querySelector('[role=tabpanel] ul')!
    let drawn = 0
    let most = 0
    new MutationObserver(() => {
      // Counts calls of the observer, not single changes: everything that is changed in one go
      // arrives in one call. `frame` resets the count, so `most` is the highest number between two
      // frames. The result is stored on the root element, outside the observed list, so writing it
      // doesn't trigger the observer.
      most = Math.max(most, ++drawn)
      document.documentElement.dataset.redraws = String(most)
    }).observe(list, { childList: true, characterData: true, subtree: true })
    const frame = () => {
      drawn = 0
      requestAnimationFrame(frame)
    }
    frame()
  })
  // Takes the sender from the picture of the first listed chat: the digits at the end of the
  // address or before its query, such as 57 in `/57?v=2`.
  const sender = await page.evaluate(() => /(\d+)(?:\?|$)/.exec(document.querySelector<HTMLImageElement>('[role=tabpanel] li img')!.src)![1])
  // Multiplying the time by 100 leaves room for the indexes 0 to 99, so ids stay distinct even if
  // the clock advances between packets.
  await Promise.all(Array.from({ length: BURST_SIZE }, (_, index) => dev('/dev/packet', {
    userId,
    packet: { id: Date.now() * 100 + index, action: '0', sender, receiver: String(userId), format: 0, content: `第${index}条` },
  })))
  // The sender's one message from the backlog is unread too, so the counter ends at 101. Reading
  // the result earlier would miss part of the burst.
  await page.getByText(`[${BURST_SIZE + 1}条]`).waitFor()
  return Number(await page.evaluate(() => document.documentElement.dataset.redraws))
}

export default function (): Promise<Measure[]> {
  return withBuiltApp(async (app) => {
    const few = await openChatTab(app, FEW)
    const many = await openChatTab(app, MANY)
    const startTimes = await measureMedians(11, async () => [(await measureStart(few.page)).drawn, (await measureStart(many.page)).drawn])
    await many.page.waitForTimeout(SCROLL_MS)
    const { work, rows } = await measureScrolling(many.page)
    const redrawsPerFrame = await countRedraws(app, many.page, many.userId)
    return [
      { name: 'the chat tab stands with 5,000 chats and friends, beside 20', ...startTimes, limit: 1.5 },
      { name: 'the work for a frame while 5,000 chats fly by, beside the time that it has', value: work, yardstick: FRAME_MS, limit: 1 },
      { name: 'rows in the document while they do', value: rows, yardstick: MAX_ROWS, limit: 1, unit: 'rows' },
      { name: 'redraws a frame while 100 messages pour in', value: redrawsPerFrame, yardstick: 1, limit: 1, unit: 'redraws' },
    ]
  })
}
