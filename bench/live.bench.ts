import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { setTimeout } from 'node:timers/promises'
import { mentionAll } from '../server/live/audience'
import { houseOf } from '../server/live/house'
import { tellAll } from '../server/live/lines'
import { nextTime } from '../server/messaging/ids'
import { CATEGORY } from '../src/wire/live'
import { ACTION } from '../src/wire/packets'
import { withBuiltApp } from './builtApp'
import { lateFrames } from './lateFrames'
import { longestWorkDuring } from './longestWork'

/** Rooms that are on air from the start */
const [BUSY, NEXT] = [6, 20]
const LINES_A_SECOND = 200
const GIFTS_A_SECOND = 50
const SECONDS = 4
const SLOWED = 4
/** Whatever else the machine does only adds to a measure: the best of a few counts. */
const ROUNDS = 3
const STEPS = 10
/** A frame that takes longer is seen. */
const SEEN_MS = 50
const MOST_LINES = 150
const REST_MS = 400
const MOST_ENTERING_MS = 300

const WORDS = ['你好', '这首歌太好听了，再来一遍吧', '哈哈哈哈哈', '主播今天真好看，从第一次直播就开始看你了，加油加油', '666']

/** Everybody talks and gives at once. */
async function crowd(): Promise<void> {
  const house = houseOf(BUSY)!
  let said = 0
  for (let step = 0; step < SECONDS * STEPS; step++) {
    for (let at = 0; at < LINES_A_SECOND / STEPS; at++) {
      const content = WORDS[++said % WORDS.length]
      const text = JSON.stringify({ roomId: String(BUSY), type: 100, content, name: '观众', id: 2, isSuper: false, grade: said % 70, gradeIndex: 1 })
      tellAll(house, { hear: 'text', from: 2, number: nextTime(), text })
    }
    for (let at = 0; at < GIFTS_A_SECOND / STEPS; at++)
      mentionAll(house, ACTION.liveGift, 2 + at, { roomId: BUSY, username: '观众', giftNum: 1, giftId: 1 + at, avatar: '', grade: 8 })
    await setTimeout(1000 / STEPS)
  }
}

/** From the moment at which the pager rests on the next room, or the one before, until its picture is seen */
const entering = (page: Page, step: 1 | -1) => page.evaluate(step => new Promise<number>((resolve) => {
  const pager = document.querySelector('.full-pager')!
  pager.setPointerCapture = () => {}
  const touch = (type: string, clientY: number) => pager.dispatchEvent(new PointerEvent(type, { pointerId: 1, isPrimary: true, clientX: 180, clientY, bubbles: true }))
  const before = document.querySelector('.picture video')
  touch('pointerdown', 450)
  touch('pointermove', 450 - 100 * step)
  touch('pointermove', 450 - 250 * step)
  touch('pointerup', 450 - 250 * step)
  let rests = 0
  const look = () => {
    const stack = pager.firstElementChild as HTMLElement
    rests ||= stack.style.transition ? 0 : performance.now()
    const video = document.querySelector<HTMLVideoElement>('.picture video')
    if (video && video !== before && video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA)
      resolve(performance.now() - rests)
    else
      requestAnimationFrame(look)
  }
  look()
}), step)

async function measure({ dev, browserOf }: BuiltApp): Promise<Measure[]> {
  const me = await dev<Person>('/dev/signIn', { userId: 1 })
  const page = await (await browserOf(me)).newPage()
  await page.goto(`/#/pages/live/live_swiper_room?id=${BUSY}`)
  await page.locator('.picture video').waitFor()
  await page.getByText('人看过').waitFor()
  await page.waitForTimeout(3000)
  const longest: number[] = []
  for (let round = 0; round < ROUNDS; round++)
    longest.push(await longestWorkDuring(page, crowd))
  const late = await lateFrames(page.locator('[role=log]'), SLOWED, 0, crowd)
  const lines = await page.locator('[role=log] > *').count()

  await page.goto('/dev')
  await page.goto(`/#/pages/live/live_swiper_room?id=${NEXT}&type=${CATEGORY.daily}`)
  await page.locator('.picture video').waitFor()
  await page.waitForTimeout(3000)
  const entered: number[] = []
  for (const step of [1, 1, -1, -1] as const)
    entered.push(await entering(page, step) - REST_MS)
  return [
    { name: 'the longest frame of a room with 200 lines and 50 gifts a second', value: Math.min(...longest), yardstick: SEEN_MS, limit: 1 },
    { name: 'its late frames on a page slowed to a quarter', value: late, yardstick: 1, limit: 1, unit: 'frames' },
    { name: 'what its chat holds after them', value: lines, yardstick: MOST_LINES + 1, limit: 1, unit: 'lines' },
    { name: 'from the entry of the next room until its picture is seen', value: Math.min(...entered), yardstick: MOST_ENTERING_MS, limit: 1 },
  ]
}

export default (): Promise<Measure[]> => withBuiltApp(measure, ['--autoplay-policy=no-user-gesture-required'])
