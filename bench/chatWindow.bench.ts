import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { compare } from './compare'
import { opening } from './opening'
import { FRAME_MS } from './wholeFrame'

const FEW = 30
const MANY = 100_000
const FEW_MEMBERS = 5
const MANY_MEMBERS = 5000
const ROUNDS = 31

const chat = (id: number, action = 0) => `#/pages/dialog/index?id=${id}&action=${action}`
const messages = (page: Page, address: string) => opening(page, address, '[role=log] article')

interface Account {
  friendList: { id: number }[]
  groupList: { id: number, name: string }[]
}

/** What the server knows of the user whose app this is */
function accountOf(page: Page): Promise<Account> {
  return page.evaluate(async () => {
    const headers = { 'access-token': JSON.parse(localStorage.getItem('accessToken')!) }
    const parts = await Promise.all(['/account/data?clientId=H5', '/account/data/second'].map(url => fetch(url, { headers }).then(reply => reply.json())))
    return Object.assign({}, ...parts.map(part => part.data))
  })
}

async function opensQuickly(app: BuiltApp): Promise<Measure[]> {
  const { context, userId } = await app.browserWith(2)
  await app.dev('/dev/fill', { userId, groups: 1, members: FEW_MEMBERS })
  await app.dev('/dev/fill', { userId, groups: 1, members: MANY_MEMBERS })
  await app.dev('/dev/fill', { userId, chats: 1, messages: MANY })
  await app.dev('/dev/fill', { userId, chats: 2, messages: 2 * (FEW - 1) })
  const page = await context.newPage()
  await page.goto('/')
  await page.getByText(`[${FEW}条]`).waitFor({ timeout: 300_000 })
  const { friendList, groupList } = await accountOf(page)
  const [many, few] = friendList.map(({ id }) => chat(id))
  const [small, large] = groupList.map(({ id }) => chat(id, 3))

  for (const group of [small, large]) {
    await page.evaluate(address => void (location.hash = address), group)
    await page.getByRole('textbox', { name: '消息' }).fill('大家好')
    await page.keyboard.press('Enter')
    await page.getByRole('article').waitFor()
    await page.goBack()
  }
  await messages(page, many)
  await messages(page, few)
  return [
    {
      name: 'opening a chat with 100,000 messages, beside one with 30',
      ...await compare(ROUNDS, async () => [await messages(page, few), await messages(page, many)]),
      limit: 1.2,
    },
    {
      name: 'opening a group of 5,000 members, beside one of 5',
      ...await compare(ROUNDS, async () => [await messages(page, small), await messages(page, large)]),
      limit: 1.2,
    },
  ]
}

/** When a text was drawn at the latest, in a page that has been told to watch for it */
const drawnAt = (page: Page) => page.evaluate(() => (window as unknown as { drawn: Promise<number> }).drawn)

function watchFor(page: Page, text: string): Promise<void> {
  return page.evaluate(({ text, frame }) => {
    Object.assign(window, { drawn: new Promise<number>((resolve) => {
      const changes = new MutationObserver(() => {
        if (!document.body.textContent!.includes(text))
          return
        changes.disconnect()
        resolve(performance.timeOrigin + performance.now() + frame)
      })
      changes.observe(document.body, { childList: true, characterData: true, subtree: true })
    }) })
  }, { text, frame: FRAME_MS })
}

/** A page that does nothing but draw what the channel brings */
async function barePage(app: BuiltApp, person: Person): Promise<Page> {
  const page = await (await app.browserOf(person)).newPage()
  // Of the same server, but none of the app's
  await page.goto('/nothing')
  await page.evaluate(token => new Promise<void>((resolve) => {
    const socket = new WebSocket(`ws://${location.host}/im`)
    socket.onopen = () => {
      socket.send(JSON.stringify({ say: 'bind', token }))
    }
    socket.onmessage = ({ data }) => {
      resolve()
      document.body.append(JSON.parse(data).content ?? '')
    }
  }), person.token)
  return page
}

async function arrivesQuickly(app: BuiltApp): Promise<Measure[]> {
  let telephone = 13910000000
  const newPerson = (name: string, friends: number[] = []) => app.dev<Person>('/dev/user', { telephone: String(++telephone), name, friends })
  const [other, bareOther] = [await newPerson('林晓峰'), await newPerson('周明远')]
  const [me, bareMe] = [await newPerson('陈雨', [other.user.id]), await newPerson('苏晴', [bareOther.user.id])]

  const [mine, theirs] = await Promise.all([[me, other], [other, me]].map(async ([one, peer]) => {
    const page = await (await app.browserOf(one)).newPage()
    await page.goto(`/${chat(peer.user.id)}`)
    await page.getByRole('textbox', { name: '消息' }).waitFor()
    return page
  }))
  const [bareMine, bareTheirs] = [await barePage(app, bareMe), await barePage(app, bareOther)]

  let count = 0
  async function bare(): Promise<number> {
    const content = `第${++count}条`
    await watchFor(bareTheirs, content)
    const sent = await bareMine.evaluate(({ uid, content, token }) => {
      const sent = performance.timeOrigin + performance.now()
      fetch('/message', { method: 'POST', headers: { 'content-type': 'application/json', 'access-token': token }, body: JSON.stringify({ uid, content, format: 0 }) })
      return sent
    }, { uid: bareOther.user.id, content, token: bareMe.token })
    return await drawnAt(bareTheirs) - sent
  }
  async function whole(): Promise<number> {
    const content = `第${++count}条`
    await mine.getByRole('textbox', { name: '消息' }).fill(content)
    await watchFor(theirs, content)
    const sent = await mine.getByRole('button', { name: '发送', exact: true }).evaluate((button: HTMLElement) => {
      const sent = performance.timeOrigin + performance.now()
      button.click()
      return sent
    })
    return await drawnAt(theirs) - sent
  }

  await bare()
  await whole()
  return [{
    name: 'from "发送" to the bubble on the other side, beside one request, one push and one frame',
    ...await compare(ROUNDS, async () => [await bare(), await whole()]),
    limit: 2,
  }]
}

export default (): Promise<Measure[]> => withBuiltApp(async app => [...await arrivesQuickly(app), ...await opensQuickly(app)])
