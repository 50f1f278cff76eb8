import type { Page } from '@playwright/test'
import type { BuiltApp } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { compare } from './compare'
import { allListed, noteFirstRows, standing } from './standing'
import { FRAME_MS } from './wholeFrame'

const FEW = 20
const MANY = 5000
const MOST_ROWS = 60
const BURST = 100
const SCROLLED_MS = 2000

/** Opens the app and waits until the whole backlog is listed. */
async function openTab({ browserWith }: BuiltApp, friends: number) {
  const { context, userId } = await browserWith(friends)
  const page = await context.newPage()
  await noteFirstRows(page)
  await page.goto('/')
  await allListed(page, friends)
  return { page, userId }
}

/** What the page's thread works for a frame while a finger flies through the chats; the load of the machine doesn't count. */
async function scrolling(page: Page): Promise<{ work: number, rows: number }> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const worked = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  const before = await worked()
  const { frames, rows } = await page.evaluate(duration => new Promise<{ frames: number, rows: number }>((resolve) => {
    const scroller = document.querySelector('[role=tabpanel] ul')!.parentElement!
    const start = performance.now()
    let frames = 0
    let rows = 0
    const frame = () => {
      if (performance.now() - start > duration)
        return resolve({ frames, rows })
      frames++
      scroller.scrollTop += 60
      rows = Math.max(rows, document.querySelectorAll('[role=tabpanel] li').length)
      requestAnimationFrame(frame)
    }
    requestAnimationFrame(frame)
  }), SCROLLED_MS)
  return { work: (await worked() - before) / frames, rows }
}

/** The most often that the list is redrawn within one frame while messages pour in */
async function redraws({ dev }: BuiltApp, page: Page, userId: number): Promise<number> {
  await page.evaluate(() => void (document.querySelector('[role=tabpanel] ul')!.parentElement!.scrollTop = 0))
  await page.waitForTimeout(1000)
  await page.evaluate(() => {
    const list = document.querySelector('[role=tabpanel] ul')!
    let drawn = 0
    let most = 0
    new MutationObserver(() => {
      most = Math.max(most, ++drawn)
      document.documentElement.dataset.redraws = String(most)
    }).observe(list, { childList: true, characterData: true, subtree: true })
    const frame = () => {
      drawn = 0
      requestAnimationFrame(frame)
    }
    frame()
  })
  const sender = await page.evaluate(() => /(\d+)(?:\?|$)/.exec(document.querySelector<HTMLImageElement>('[role=tabpanel] li img')!.src)![1])
  await Promise.all(Array.from({ length: BURST }, (_, index) => dev('/dev/packet', {
    userId,
    packet: { id: Date.now() * 100 + index, action: '0', sender, receiver: String(userId), format: 0, content: `第${index}条` },
  })))
  await page.getByText(`[${BURST + 1}条]`).waitFor()
  return Number(await page.evaluate(() => document.documentElement.dataset.redraws))
}

export default function (): Promise<Measure[]> {
  return withBuiltApp(async (app) => {
    const few = await openTab(app, FEW)
    const many = await openTab(app, MANY)
    const stands = await compare(11, async () => [(await standing(few.page)).drawn, (await standing(many.page)).drawn])
    await many.page.waitForTimeout(SCROLLED_MS)
    const { work, rows } = await scrolling(many.page)
    const drawn = await redraws(app, many.page, many.userId)
    return [
      { name: 'the chat tab stands with 5,000 chats and friends, beside 20', ...stands, limit: 1.5 },
      { name: 'the work for a frame while 5,000 chats fly by, beside the time that it has', value: work, yardstick: FRAME_MS, limit: 1 },
      { name: 'rows in the document while they do', value: rows, yardstick: MOST_ROWS, limit: 1, unit: 'rows' },
      { name: 'redraws a frame while 100 messages pour in', value: drawn, yardstick: 1, limit: 1, unit: 'redraws' },
    ]
  })
}
