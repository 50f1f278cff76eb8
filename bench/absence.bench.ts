import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { measureMedians } from './measureMedians'
import { createThrottlingProxy } from './throttlingProxy'

/** Measures coming back with a long backlog over a slow connection, while a friend sends new messages. */

const FRIENDS = 100
const BACKLOG_SIZE = 20_000
const SLOW_CONNECTION = { roundTrip: 80, bytesPerSecond: 60_000 }
const NEW_MESSAGES = 9
const INTERVAL_MS = 1500
const EXPECTED_MS = 1000

/** Measures how long a new message takes to appear in the chat list while the backlog is still loading. */
async function measureNewMessages({ dev, openBrowserOf, baseURL }: BuiltApp, telephone: string): Promise<Pick<Measure, 'value' | 'yardstick'>> {
  const friend = await dev<Person>('/dev/user', { telephone: `1393000${telephone}1`, name: '林晓峰' })
  const me = await dev<Person>('/dev/user', { telephone: `1393000${telephone}2`, name: '陈雨', friends: [friend.user.id] })
  const connection = await createThrottlingProxy(Number(new URL(baseURL).port))
  const context = await openBrowserOf(me)
  try {
    const page = await context.newPage()
    // Turns off preloading, which would use a part of the connection.
    await page.addInitScript(() => Object.defineProperty((navigator as any).connection, 'saveData', { value: true }))
    await page.goto(`http://localhost:${connection.port}/`)
    /**
     * Returns the time from sending a message until it is displayed. Measured inside the page, because polling from
     * outside is too coarse.
     */
    async function timeToArrive(content: string): Promise<number> {
      const displayed = page.evaluate(content => new Promise<number>((resolve) => {
        const changes = new MutationObserver(() => {
          if (!document.querySelector('[role=tabpanel]')?.textContent!.includes(content))
            return
          changes.disconnect()
          resolve(performance.timeOrigin + performance.now())
        })
        changes.observe(document.body, { childList: true, characterData: true, subtree: true })
      }), content)
      const sent = performance.timeOrigin + performance.now()
      await fetch(`${baseURL}/message`, { method: 'POST', headers: { 'content-type': 'application/json', 'access-token': friend.token }, body: JSON.stringify({ uid: me.user.id, content, format: 0 }) })
      return await displayed - sent
    }
    await page.getByRole('tabpanel').first().waitFor()
    await timeToArrive('出门了')
    await context.setOffline(true)
    connection.cut()
    await dev('/dev/fill', { userId: me.user.id, chats: FRIENDS, messages: BACKLOG_SIZE })
    connection.restore(SLOW_CONNECTION)
    await context.setOffline(false)

    // Waits until the app is connected again. That delays this first message, so its time isn't used.
    await timeToArrive('回来了吗')
    let count = 0
    return await measureMedians(NEW_MESSAGES, async () => {
      await page.waitForTimeout(INTERVAL_MS)
      return [EXPECTED_MS, await timeToArrive(`刚写的第${++count}条`)]
    })
  }
  finally {
    await context.close()
    connection.close()
  }
}

export default (): Promise<Measure[]> => withBuiltApp(async (app) => {
  const inBatches = await measureNewMessages(app, '001')
  await app.dev('/dev/plain', { on: 'true' })
  const inOneResponse = await measureNewMessages(app, '002')
  return [
    { name: 'until a new message shows while 20,000 come over a slow line, beside a second', ...inBatches, limit: 1 },
    { name: 'the same, from a server that sends them as one', ...inOneResponse, limit: 1 },
  ]
})
