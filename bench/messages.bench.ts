import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { AS_ON_PHONES, lateFrames } from './lateFrames'

const MESSAGES = 100_000
const SLOWED = 4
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
  await chat.getByRole('button').click()
  await page.getByRole('article').first().waitFor()
  await page.waitForTimeout(2000)
  const late = await lateFrames(page.getByRole('log'), SLOWED, -SPEED)
  return [{ name: 'late frames while 100,000 messages fly by, slowed to a quarter', value: late, yardstick: 1, limit: 15, unit: 'frames' }]
}, [AS_ON_PHONES])
