/*
 * Counts late frames while long lists fly by on a slowed page: 5,000 chats, 600 entries of a log
 * and 300 trains. Each list gets time to fill before it is scrolled, so that loading doesn't
 * disturb the count. The chats come from a prepared backlog, the log from one call to the server
 * per entry, and the trains from a reply that is stretched on its way to the page.
 */
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { formatChinaDate } from '../src/common/time/china'
import { DAY_MS } from '../src/common/time/time'
import { withBuiltApp } from './builtApp'
import { countLateFrames, SCROLL_ON_GPU } from './countLateFrames'

/** Measures whether very long lists scroll smoothly on slow phones. */
const SLOWDOWN = 4
const MAX_SLOWDOWN = 6
/** Scroll speeds in px per second */
const SCROLL_SPEED = 3000
const FLING_SPEED = 3600
const CHATS = 5000
const LOG_ENTRIES = 600
const TRAINS = 300

const scrollerOf = (page: string) => `[data-page="${page}"] > [data-scroller]`

async function measureChats({ openBrowserWithBacklog }: BuiltApp): Promise<Measure[]> {
  const page = await (await openBrowserWithBacklog(CHATS)).context.newPage()
  await page.goto('/')
  const list = page.locator('[role=tabpanel] ul').first()
  // The list is complete when it is as high as all its rows: 5,000 rows of 70 px make 350,000 px.
  // Without a row, NaN makes the comparison false, so the wait goes on.
  await page.waitForFunction(count => document.querySelector('[role=tabpanel] ul')?.clientHeight === count * (document.querySelector('[role=tabpanel] li')?.clientHeight ?? Number.NaN), CHATS, { timeout: 120_000 })
  await page.waitForTimeout(2000)
  const countWhileScrolling = (slowed: number) => countLateFrames(list.locator('..'), slowed, FLING_SPEED)
  return [
    { name: 'late frames while 5,000 chats fly by, slowed to a quarter', value: await countWhileScrolling(SLOWDOWN), yardstick: 1, limit: 1, unit: 'frames' },
    { name: 'late frames while 5,000 chats do, slowed to a sixth', value: await countWhileScrolling(MAX_SLOWDOWN), yardstick: 1, limit: 2, unit: 'frames' },
  ]
}

async function measureLogAndTrains({ dev, openBrowserOf }: BuiltApp): Promise<Measure[]> {
  const me = await dev<Person>('/dev/signIn', { userId: 1 })
  for (let points = 1; points <= LOG_ENTRIES; points++)
    await dev('/dev/purse', { userId: 1, points: String(points) })
  const page = await (await openBrowserOf(me)).newPage()

  await page.goto('/#/pages/gongfen_mall/change_record')
  const log = page.locator(scrollerOf('pages/gongfen_mall/change_record'))
  await log.locator('li').first().waitFor()
  // Entries are added as the end of the list comes into view, so this jumps to the end until all
  // are there, then returns to the top, where the measured scroll starts.
  await log.evaluate(async (element, count) => {
    while (element.querySelectorAll('li').length < count) {
      element.scrollTop = element.scrollHeight
      await new Promise(resolve => setTimeout(resolve, 20))
    }
    element.scrollTop = 0
  }, LOG_ENTRIES)
  await page.waitForTimeout(1000)
  const entries = await countLateFrames(log, SLOWDOWN, SCROLL_SPEED)

  await page.route('**/queryLeftTicket*', async (route) => {
    const reply = await route.fetch()
    const answer = await reply.json()
    const trains = answer.data as { trainCode: string }[]
    // Repeats the trains of the reply under codes of their own: with 40 trains, G45 is a copy of
    // the sixth.
    answer.data = Array.from({ length: TRAINS }, (_, at) => ({ ...trains[at % trains.length], trainCode: `G${at}` }))
    await route.fulfill({ response: reply, json: answer })
  })
  // A change of only the hash wouldn't load the page anew, so this goes to another address first.
  await page.goto('/dev')
  // Lists tomorrow's trains, because today's last train may have left.
  await page.goto(`/#/pages/ticket/list?start=${encodeURIComponent('上海')}&end=${encodeURIComponent('北京')}&isTrain=true&date=${formatChinaDate(Date.now() + DAY_MS)}`)
  const list = page.locator(scrollerOf('pages/ticket/list'))
  await list.locator('main button').first().waitFor()
  await page.waitForTimeout(1000)
  const trains = await countLateFrames(list, SLOWDOWN, SCROLL_SPEED)
  return [
    { name: `late frames while ${LOG_ENTRIES} entries of the log of points fly by, slowed to a quarter`, value: entries, yardstick: 1, limit: 1, unit: 'frames' },
    { name: `late frames while ${TRAINS} trains do`, value: trains, yardstick: 1, limit: 1, unit: 'frames' },
  ]
}

export default (): Promise<Measure[]> => withBuiltApp(async app => [...await measureChats(app), ...await measureLogAndTrains(app)], [SCROLL_ON_GPU])
