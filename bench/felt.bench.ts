/*
 * Times the app next to bare pages in the same browser, so that the speed of the machine affects
 * both sides. For sending, a script in the page counts frames from the tap until the new bubble is
 * half visible and at rest. For starting, the rows drawn by the app are copied into a page of
 * their own, and the two are loaded in turn. The page used for starting is then handed on to
 * measure scrolling.
 */
import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { longestTaskWhileScrolling } from './longestWork'
import { measureMedians } from './measureMedians'
import { addStartTimeScript, measureStart, waitUntilChatListSaved } from './startTime'

/** Measures how fast the app feels: starting, sending a message and scrolling, each compared to a bare page */

const CHATS = 5000
const ROUNDS = 11
const SCROLL_ROUNDS = 7
/**
 * Multiplied with the measured time, not emulated in the browser: a task of 10 ms counts as 40 ms.
 */
const SLOWDOWN = 4
/** The longest frame, in milliseconds, that users don't notice */
const NOTICEABLE_MS = 50

/** The number of frames after the tap until half of the new message bubble is visible, and until it stops moving */
interface Bubble {
  seen: number
  rests: number
}

const rows = '[role=tabpanel] li'

async function measureAppStart({ openBrowserWithBacklog, addPage }: BuiltApp): Promise<{ page: Page, measures: Measure[] }> {
  const { context } = await openBrowserWithBacklog(CHATS)
  const page = await context.newPage()
  await addStartTimeScript(page)
  await page.goto('/')
  await waitUntilChatListSaved(page, CHATS)
  // Copies the drawn rows and the stylesheet links as markup, so that the bare page draws the same
  // rows without the app's scripts.
  const list = await page.evaluate(rows => ({
    styles: [...document.querySelectorAll('link[rel=stylesheet]')].map(link => link.outerHTML).join(''),
    drawn: document.querySelector(rows)!.parentElement!.outerHTML,
  }), rows)
  addPage('bare.html', `<!doctype html><html style="font-size:52px">${list.styles}<div role="tabpanel">${list.drawn}</div>`)
  const works: number[] = []
  const drawn = await measureMedians(ROUNDS, async () => {
    const bare = await measureStart(page, '/bare.html')
    const own = await measureStart(page)
    // Kept aside, because measureMedians carries only two numbers per round. The call below takes
    // them out again for a median of their own, so it must not run more rounds than this one.
    works.push(own.works)
    return [bare.drawn, own.drawn]
  })
  const { value } = await measureMedians(ROUNDS, async () => [0, works.pop()!])
  return {
    page,
    measures: [
      { name: 'from nothing to the chats, beside a bare page with the same rows', ...drawn, limit: 2 },
      { name: 'from nothing until they take taps, beside the same', ...drawn, value, limit: 3 },
    ],
  }
}

/**
 * Taps the button at the start of a frame, like a finger, and tracks the bubble with the given text. Runs in the page.
 */
function trackBubble([text, button]: string[]): Promise<Bubble> {
  return new Promise((resolve) => {
    const log = document.querySelector('[role=log]')!
    const tapped = [...document.querySelectorAll('button')].find(one => one.textContent!.trim() === button)!
    let frames = 0
    let seen = 0
    let rests = 0
    // NaN differs from every number, so the first position found counts as a move.
    let place = Number.NaN
    const frame = () => {
      if (!frames++)
        tapped.click()
      // Updates made in microtasks after the tap are drawn in the same frame.
      queueMicrotask(() => queueMicrotask(checkBubble))
      // Goes on until the bubble has been seen and has kept its place for 30 frames. If it last
      // moved in frame 5, frame 35 resolves. A bubble that never gets half visible keeps the loop
      // running.
      if (!seen || frames - rests < 30)
        requestAnimationFrame(frame)
      else
        resolve({ seen, rests })
    }
    function checkBubble() {
      const box = [...log.querySelectorAll('article')].findLast(one => one.textContent!.includes(text))?.getBoundingClientRect()
      if (!box)
        return
      // The middle of the bubble has to be above the lower edge of the log: with the edge at 600,
      // a bubble from 580 to 640 isn't seen yet, one from 560 to 620 is.
      if (!seen && (box.top + box.bottom) / 2 < log.getBoundingClientRect().bottom)
        seen = frames
      if (box.top !== place)
        rests = frames
      place = box.top
    }
    requestAnimationFrame(frame)
  })
}

const BARE_CHAT = `<!doctype html><div role="log" style="height:600px;overflow:auto"></div><button>发送</button>
<script>document.querySelector('button').onclick = () => {
  const article = document.createElement('article')
  article.textContent = document.title
  document.querySelector('[role=log]').append(article)
}</script>`

async function measureSending({ dev, openBrowserOf, addPage }: BuiltApp): Promise<Measure[]> {
  const newPerson = (telephone: string, name: string, friends: number[] = []) => dev<Person>('/dev/user', { telephone, name, friends })
  const other = await newPerson('13920000001', '林晓峰')
  const me = await newPerson('13920000002', '陈雨', [other.user.id])
  await dev('/dev/fill', { userId: me.user.id, chats: 1, messages: 60 })
  const context = await openBrowserOf(me)
  const page = await context.newPage()
  await page.goto(`/#/pages/dialog/index?id=${other.user.id}&action=0`)
  addPage('chat.html', BARE_CHAT)
  const bare = await context.newPage()
  await bare.goto('/chat.html')

  let count = 0
  const measured: { floor: Bubble, own: Bubble }[] = []
  for (let round = 0; round <= ROUNDS; round++) {
    // Each round has its own text. As 第 and 条 enclose the number, `includes` doesn't take 第11条 for
    // 第1条.
    const text = `第${++count}条`
    // Browsers pause animation frames in background tabs, so the page being measured has to be in
    // front.
    await bare.bringToFront()
    await bare.evaluate(text => document.title = text, text)
    const floor = await bare.evaluate(trackBubble, [text, '发送'])
    await page.bringToFront()
    await page.getByRole('textbox', { name: '消息' }).fill(text)
    const own = await page.evaluate(trackBubble, [text, '发送'])
    // Skips the first round, which loads what the others reuse.
    if (round)
      measured.push({ floor, own })
  }
  const compareFrames = (what: keyof Bubble) => {
    // A copy, because `pop` empties it and both comparisons need all rounds.
    const rounds = [...measured]
    return measureMedians(ROUNDS, async () => {
      const { floor, own } = rounds.pop()!
      return [floor[what], own[what]]
    })
  }
  return [
    { name: 'from "发送" until the own bubble is half seen, beside a bare page', ...await compareFrames('seen'), limit: 2, unit: 'frames' },
    { name: 'from "发送" until the own bubble rests, beside a bare page', ...await compareFrames('rests'), limit: 2, unit: 'frames' },
  ]
}

export default (): Promise<Measure[]> => withBuiltApp(async (app) => {
  const bubble = await measureSending(app)
  const { page, measures } = await measureAppStart(app)
  // Other load only makes results worse, so the best round counts.
  const longest: number[] = []
  for (let round = 0; round < SCROLL_ROUNDS; round++)
    longest.push(await longestTaskWhileScrolling(page.locator(rows).first().locator('../..')))
  return [
    ...bubble,
    ...measures,
    { name: 'the longest frame of the chats on a processor four times slower, beside one that is seen', value: Math.min(...longest) * SLOWDOWN, yardstick: NOTICEABLE_MS, limit: 1 },
  ]
})
