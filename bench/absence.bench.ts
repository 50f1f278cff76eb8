import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { compare } from './compare'
import { slowLine } from './slowLine'

/** Somebody comes back to a slow line after a long time, and a friend writes at that moment. */

const FRIENDS = 100
const WAITING = 20_000
const SLOW = { roundTrip: 80, bytesPerSecond: 60_000 }
const NEW_ONES = 9
const APART_MS = 1500
const AT_ONCE_MS = 1000

/** What a new message takes until it stands in the list, while all the others are on their way */
async function newOnes({ dev, browserOf, baseURL }: BuiltApp, telephone: string): Promise<Pick<Measure, 'value' | 'yardstick'>> {
  const friend = await dev<Person>('/dev/user', { telephone: `1393000${telephone}1`, name: '林晓峰' })
  const me = await dev<Person>('/dev/user', { telephone: `1393000${telephone}2`, name: '陈雨', friends: [friend.user.id] })
  const line = await slowLine(Number(new URL(baseURL).port))
  const context = await browserOf(me)
  try {
    const page = await context.newPage()
    // Parts that are fetched for later would take their share of the line.
    await page.addInitScript(() => Object.defineProperty((navigator as any).connection, 'saveData', { value: true }))
    await page.goto(`http://localhost:${line.port}/`)
    /** How long a new message takes until it stands in the list. The page itself looks: others look now and then. */
    async function arrival(content: string): Promise<number> {
      const stands = page.evaluate(content => new Promise<number>((resolve) => {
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
      return await stands - sent
    }
    await page.getByRole('tabpanel').first().waitFor()
    await arrival('出门了')
    await context.setOffline(true)
    line.cut()
    await dev('/dev/fill', { userId: me.user.id, chats: FRIENDS, messages: WAITING })
    line.mend(SLOW)
    await context.setOffline(false)

    // This one comes before the line stands.
    await arrival('回来了吗')
    let count = 0
    return await compare(NEW_ONES, async () => {
      await page.waitForTimeout(APART_MS)
      return [AT_ONCE_MS, await arrival(`刚写的第${++count}条`)]
    })
  }
  finally {
    await context.close()
    line.close()
  }
}

export default (): Promise<Measure[]> => withBuiltApp(async (app) => {
  const inPieces = await newOnes(app, '001')
  await app.dev('/dev/plain', { on: 'true' })
  const inOne = await newOnes(app, '002')
  return [
    { name: 'until a new message shows while 20,000 come over a slow line, beside a second', ...inPieces, limit: 1 },
    { name: 'the same, from a server that sends them as one', ...inOne, limit: 1 },
  ]
})
