import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { compare } from './compare'
import { longestWork } from './longestWork'
import { allListed, noteFirstRows, standing } from './standing'

/** What is felt at every touch, each beside a bare page that does nothing else */

const CHATS = 5000
const ROUNDS = 11
const FLIGHTS = 7
const SLOWER = 4
/** A frame that takes longer is seen. */
const SEEN_MS = 50

/** The frames from the tap until the own bubble is half seen, and until it rests */
interface Bubble {
  seen: number
  rests: number
}

const rows = '[role=tabpanel] li'

async function start({ browserWith, addPage }: BuiltApp): Promise<{ page: Page, measures: Measure[] }> {
  const { context } = await browserWith(CHATS)
  const page = await context.newPage()
  await noteFirstRows(page)
  await page.goto('/')
  await allListed(page, CHATS)
  const list = await page.evaluate(rows => ({
    styles: [...document.querySelectorAll('link[rel=stylesheet]')].map(link => link.outerHTML).join(''),
    drawn: document.querySelector(rows)!.parentElement!.outerHTML,
  }), rows)
  addPage('bare.html', `<!doctype html><html style="font-size:52px">${list.styles}<div role="tabpanel">${list.drawn}</div>`)
  const works: number[] = []
  const drawn = await compare(ROUNDS, async () => {
    const bare = await standing(page, '/bare.html')
    const own = await standing(page)
    works.push(own.works)
    return [bare.drawn, own.drawn]
  })
  const { value } = await compare(ROUNDS, async () => [0, works.pop()!])
  return {
    page,
    measures: [
      { name: 'from nothing to the chats, beside a bare page with the same rows', ...drawn, limit: 2 },
      { name: 'from nothing until they take taps, beside the same', ...drawn, value, limit: 3 },
    ],
  }
}

/** Taps the button at the beginning of a frame, as a finger does, and follows the bubble with the given text. Runs in the page. */
function follow([text, button]: string[]): Promise<Bubble> {
  return new Promise((resolve) => {
    const log = document.querySelector('[role=log]')!
    const tapped = [...document.querySelectorAll('button')].find(one => one.textContent!.trim() === button)!
    let frames = 0
    let seen = 0
    let rests = 0
    let place = Number.NaN
    const frame = () => {
      if (!frames++)
        tapped.click()
      // Whoever answers the tap at once is painted with it.
      queueMicrotask(() => queueMicrotask(look))
      if (!seen || frames - rests < 30)
        requestAnimationFrame(frame)
      else
        resolve({ seen, rests })
    }
    function look() {
      const box = [...log.querySelectorAll('article')].findLast(one => one.textContent!.includes(text))?.getBoundingClientRect()
      if (!box)
        return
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

async function writing({ dev, browserOf, addPage }: BuiltApp): Promise<Measure[]> {
  const newPerson = (telephone: string, name: string, friends: number[] = []) => dev<Person>('/dev/user', { telephone, name, friends })
  const other = await newPerson('13920000001', '林晓峰')
  const me = await newPerson('13920000002', '陈雨', [other.user.id])
  await dev('/dev/fill', { userId: me.user.id, chats: 1, messages: 60 })
  const context = await browserOf(me)
  const page = await context.newPage()
  await page.goto(`/#/pages/dialog/index?id=${other.user.id}&action=0`)
  addPage('chat.html', BARE_CHAT)
  const bare = await context.newPage()
  await bare.goto('/chat.html')

  let count = 0
  const measured: { floor: Bubble, own: Bubble }[] = []
  for (let round = 0; round <= ROUNDS; round++) {
    const text = `第${++count}条`
    await bare.bringToFront()
    await bare.evaluate(text => document.title = text, text)
    const floor = await bare.evaluate(follow, [text, '发送'])
    await page.bringToFront()
    await page.getByRole('textbox', { name: '消息' }).fill(text)
    const own = await page.evaluate(follow, [text, '发送'])
    // The first one pays for what the others have ready.
    if (round)
      measured.push({ floor, own })
  }
  const beside = (what: keyof Bubble) => {
    const rounds = [...measured]
    return compare(ROUNDS, async () => {
      const { floor, own } = rounds.pop()!
      return [floor[what], own[what]]
    })
  }
  return [
    { name: 'from "发送" until the own bubble is half seen, beside a bare page', ...await beside('seen'), limit: 2, unit: 'frames' },
    { name: 'from "发送" until the own bubble rests, beside a bare page', ...await beside('rests'), limit: 2, unit: 'frames' },
  ]
}

export default (): Promise<Measure[]> => withBuiltApp(async (app) => {
  const bubble = await writing(app)
  const { page, measures } = await start(app)
  // Whatever else the machine does only adds to it.
  const longest: number[] = []
  for (let round = 0; round < FLIGHTS; round++)
    longest.push(await longestWork(page.locator(rows).first().locator('../..')))
  return [
    ...bubble,
    ...measures,
    { name: 'the longest frame of the chats on a processor four times slower, beside one that is seen', value: Math.min(...longest) * SLOWER, yardstick: SEEN_MS, limit: 1 },
  ]
})
