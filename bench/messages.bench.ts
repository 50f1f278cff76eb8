import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { AS_ON_PHONES, lateFrames } from './lateFrames'

const MESSAGES = 100_000
const SLOWED = 4
const SLOWEST = 6
/** In px a second */
const SPEED = 3000

/** A finger flies back through a chat of many years. */
export default (): Promise<Measure[]> => withBuiltApp(async ({ dev, browserWith }) => {
  const { context, userId } = await browserWith(1)
  await dev('/dev/fill', { userId, chats: 1, messages: MESSAGES - 1 })
  const page = await context.newPage()
  await page.goto('/')
  const chat = page.getByRole('listitem').filter({ hasText: `[${MESSAGES}条]` })
  await chat.waitFor({ timeout: 300_000 })
  await chat.getByRole('button').tap()
  await page.getByRole('article').first().waitFor()
  await page.waitForTimeout(2000)
  const flying = (slowed: number) => lateFrames(page.getByRole('log'), slowed, -SPEED)
  return [
    { name: 'late frames while 100,000 messages fly by, slowed to a quarter', value: await flying(SLOWED), yardstick: 1, limit: 1, unit: 'frames' },
    { name: 'late frames while 100,000 messages do, slowed to a sixth', value: await flying(SLOWEST), yardstick: 1, limit: 4, unit: 'frames' },
  ]
}, [AS_ON_PHONES])
