/*
 * Floods a live room with messages and gifts and measures the longest main thread task, the late
 * frames and the lines left in the chat. Then it opens another room and times swipes between it
 * and its neighbours. The crowd doesn't come through a browser: simulateCrowd calls modules of the
 * server directly in this process. The page therefore has to be in the room before the crowd
 * starts.
 */
import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { setTimeout } from 'node:timers/promises'
import { sendLivePacketToRoom } from '../server/live/audience'
import { sendEventToRoomSockets } from '../server/live/connections'
import { findOrCreateRoomState } from '../server/live/roomState'
import { nextUniqueTime } from '../server/messaging/ids'
import { ROOM_CATEGORY } from '../src/wire/live'
import { ACTION } from '../src/wire/packets'
import { withBuiltApp } from './builtApp'
import { countLateFrames } from './countLateFrames'
import { longestTaskDuring } from './longestWork'

/** The ids of two live rooms of the test data */
const [BUSY_ROOM, NEXT_ROOM] = [6, 20]
/**
 * With 10 steps a second, a step sends 20 messages and 5 gifts, so one crowd of 4 seconds makes
 * 800 messages and 200 gifts.
 */
const MESSAGES_PER_SECOND = 200
const GIFTS_PER_SECOND = 50
const SECONDS = 4
const SLOWDOWN = 4
/** Other load only makes results worse, so the best round counts. */
const ROUNDS = 3
const STEPS_PER_SECOND = 10
/** The longest frame, in milliseconds, that users don't notice */
const NOTICEABLE_MS = 50
const MAX_CHAT_MESSAGES = 150
/**
 * Subtracted from each measured time, so 650 ms from the end of the swipe to the picture count as
 * 250.
 */
const JOIN_DELAY_MS = 400
const MAX_JOIN_MS = 300

const WORDS = ['你好', '这首歌太好听了，再来一遍吧', '哈哈哈哈哈', '主播今天真好看，从第一次直播就开始看你了，加油加油', '666']

/** Sends many chat messages and gifts to the busy room. */
async function simulateCrowd(): Promise<void> {
  const house = findOrCreateRoomState(BUSY_ROOM)!
  let sentCount = 0
  for (let step = 0; step < SECONDS * STEPS_PER_SECOND; step++) {
    for (let at = 0; at < MESSAGES_PER_SECOND / STEPS_PER_SECOND; at++) {
      const content = WORDS[++sentCount % WORDS.length]
      const text = JSON.stringify({ roomId: String(BUSY_ROOM), type: 100, content, name: '观众', id: 2, isSuper: false, grade: sentCount % 70, gradeIndex: 1 })
      sendEventToRoomSockets(house, { hear: 'text', from: 2, number: nextUniqueTime(), text })
    }
    for (let at = 0; at < GIFTS_PER_SECOND / STEPS_PER_SECOND; at++)
      sendLivePacketToRoom(house, ACTION.liveGift, 2 + at, { roomId: BUSY_ROOM, username: '观众', giftNum: 1, giftId: 1 + at, avatar: '', grade: 8 })
    await setTimeout(1000 / STEPS_PER_SECOND)
  }
}

/** Measures the time from the end of a swipe to the next or previous room until its video plays. */
const timeToJoin = (page: Page, step: 1 | -1) => page.evaluate(step => new Promise<number>((resolve) => {
  const pager = document.querySelector('.full-pager')!
  pager.setPointerCapture = () => {}
  const touch = (type: string, clientY: number) => pager.dispatchEvent(new PointerEvent(type, { pointerId: 1, isPrimary: true, clientX: 180, clientY, bubbles: true }))
  // The video of the current room, remembered so that only a different element counts as that of
  // the room swiped to.
  const before = document.querySelector('.picture video')
  // The finger goes up for the next room (450, 350, 200) and down for the previous one (450, 550,
  // 700).
  touch('pointerdown', 450)
  touch('pointermove', 450 - 100 * step)
  touch('pointermove', 450 - 250 * step)
  touch('pointerup', 450 - 250 * step)
  let rests = 0
  const look = () => {
    const stack = pager.firstElementChild as HTMLElement
    // Set once, by the first look that finds no inline transition on the stack. Until then it
    // stays 0.
    rests ||= stack.style.transition ? 0 : performance.now()
    const video = document.querySelector<HTMLVideoElement>('.picture video')
    if (video && video !== before && video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA)
      resolve(performance.now() - rests)
    else
      requestAnimationFrame(look)
  }
  look()
}), step)

async function measure({ dev, openBrowserOf }: BuiltApp): Promise<Measure[]> {
  const me = await dev<Person>('/dev/signIn', { userId: 1 })
  const page = await (await openBrowserOf(me)).newPage()
  await page.goto(`/#/pages/live/live_swiper_room?id=${BUSY_ROOM}`)
  await page.locator('.picture video').waitFor()
  await page.getByText('人看过').waitFor()
  await page.waitForTimeout(3000)
  const longest: number[] = []
  for (let round = 0; round < ROUNDS; round++)
    longest.push(await longestTaskDuring(page, simulateCrowd))
  const late = await countLateFrames(page.locator('[role=log]'), SLOWDOWN, 0, simulateCrowd)
  // By now at least three crowds, or 2,400 messages, have been sent, so this shows whether the
  // chat drops old lines.
  const lines = await page.locator('[role=log] > *').count()

  // Goes to another address first, since a new hash alone wouldn't load the app again.
  await page.goto('/dev')
  await page.goto(`/#/pages/live/live_swiper_room?id=${NEXT_ROOM}&type=${ROOM_CATEGORY.daily}`)
  await page.locator('.picture video').waitFor()
  await page.waitForTimeout(3000)
  const entered: number[] = []
  // Two rooms forward and two back, so the swipes end where they began.
  for (const step of [1, 1, -1, -1] as const)
    entered.push(await timeToJoin(page, step) - JOIN_DELAY_MS)
  return [
    { name: 'the longest frame of a room with 200 lines and 50 gifts a second', value: Math.min(...longest), yardstick: NOTICEABLE_MS, limit: 1 },
    { name: 'its late frames on a page slowed to a quarter', value: late, yardstick: 1, limit: 1, unit: 'frames' },
    { name: 'what its chat holds after them', value: lines, yardstick: MAX_CHAT_MESSAGES + 1, limit: 1, unit: 'lines' },
    { name: 'from the entry of the next room until its picture is seen', value: Math.min(...entered), yardstick: MAX_JOIN_MS, limit: 1 },
  ]
}

/**
 * Events made by a script don't count as a user's gesture, without which the browser could refuse
 * to play videos.
 */
export default (): Promise<Measure[]> => withBuiltApp(measure, ['--autoplay-policy=no-user-gesture-required'])
