/*
 * Opens a chat with a huge number of messages and counts late frames while it scrolls under two
 * slowdowns. The messages are filled in before the page loads, and the chat is opened only once
 * its list entry shows the full number.
 */
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { countLateFrames, SCROLL_ON_GPU } from './countLateFrames'

const MESSAGES = 100_000
const SLOWDOWN = 4
const MAX_SLOWDOWN = 6
/** Scroll speed in px per second */
const SCROLL_SPEED = 3000

/** Measures whether a chat with 100,000 messages scrolls smoothly. */
export default (): Promise<Measure[]> => withBuiltApp(async ({ dev, openBrowserWithBacklog }) => {
  const { context, userId } = await openBrowserWithBacklog(1)
  // The backlog has to supply the last message: 99,999 + 1 make the 100,000 that the list entry
  // must show.
  await dev('/dev/fill', { userId, chats: 1, messages: MESSAGES - 1 })
  const page = await context.newPage()
  await page.goto('/')
  const chat = page.getByRole('listitem').filter({ hasText: `[${MESSAGES}条]` })
  await chat.waitFor({ timeout: 300_000 })
  await chat.getByRole('button').tap()
  await page.getByRole('article').first().waitFor()
  await page.waitForTimeout(2000)
  const countWhileScrolling = (slowed: number) => countLateFrames(page.getByRole('log'), slowed, -SCROLL_SPEED)
  // A yardstick of 1 makes the ratio the frame count itself.
  return [
    { name: 'late frames while 100,000 messages fly by, slowed to a quarter', value: await countWhileScrolling(SLOWDOWN), yardstick: 1, limit: 1, unit: 'frames' },
    { name: 'late frames while 100,000 messages do, slowed to a sixth', value: await countWhileScrolling(MAX_SLOWDOWN), yardstick: 1, limit: 4, unit: 'frames' },
  ]
}, [SCROLL_ON_GPU])
