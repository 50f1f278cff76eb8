/*
 * Measures how fast a message reaches the other side, and how fast chats of very different sizes
 * open. For delivery, two people use the app while two others use bare pages on the same server,
 * and messages go through both pairs in turn. For opening, one account gets a long and a short
 * chat and a large and a small group, and the page switches between them. Every round returns the
 * yardstick first, then the measured value.
 */
import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { FRAME_MS } from './frameTime'
import { measureMedians } from './measureMedians'
import { timeToOpen } from './timeToOpen'

const FEW = 30
const MANY = 100_000
const FEW_MEMBERS = 5
const MANY_MEMBERS = 5000
const ROUNDS = 31

/**
 * Personal chats use action 0 and groups action 3, so `chatAddress(7, 3)` ends in `id=7&action=3`.
 */
const chatAddress = (id: number, action = 0) => `#/pages/dialog/index?id=${id}&action=${action}`
const timeToOpenChat = (page: Page, address: string) => timeToOpen(page, address, '[role=log] article')

interface Account {
  friendList: { id: number }[]
  groupList: { id: number, name: string }[]
}

/** Loads the account data of the signed-in user from the server. */
function fetchAccount(page: Page): Promise<Account> {
  return page.evaluate(async () => {
    const headers = { 'access-token': JSON.parse(localStorage.getItem('accessToken')!) }
    // Both replies are merged into one object, because the lists may come from either of them.
    const parts = await Promise.all(['/account/data?clientId=H5', '/account/data/second'].map(url => fetch(url, { headers }).then(reply => reply.json())))
    return Object.assign({}, ...parts.map(part => part.data))
  })
}

async function measureOpening(app: BuiltApp): Promise<Measure[]> {
  const { context, userId } = await app.openBrowserWithBacklog(2)
  await app.dev('/dev/fill', { userId, groups: 1, members: FEW_MEMBERS })
  await app.dev('/dev/fill', { userId, groups: 1, members: MANY_MEMBERS })
  await app.dev('/dev/fill', { userId, chats: 1, messages: MANY })
  // Each friend already has one message from the backlog. Another 58 over two chats are 29 each,
  // which brings the short chat to 30.
  await app.dev('/dev/fill', { userId, chats: 2, messages: 2 * (FEW - 1) })
  const page = await context.newPage()
  await page.goto('/')
  // The counter of the short chat shows that the backlog has arrived. With 100,000 messages, this
  // can take far longer than the default timeout.
  await page.getByText(`[${FEW}条]`).waitFor({ timeout: 300_000 })
  const { friendList, groupList } = await fetchAccount(page)
  // The names depend on the order of the lists: the friend whose chat was filled with 100,000
  // messages and the group with 5 members have to come first.
  const [many, few] = friendList.map(({ id }) => chatAddress(id))
  const [small, large] = groupList.map(({ id }) => chatAddress(id, 3))

  // Gives each group a message, because `timeToOpenChat` waits for an article, which an empty
  // group wouldn't show.
  for (const group of [small, large]) {
    await page.evaluate(address => void (location.hash = address), group)
    await page.getByRole('textbox', { name: '消息' }).fill('大家好')
    await page.keyboard.press('Enter')
    await page.getByRole('article').waitFor()
    await page.goBack()
  }
  // Opens both chats once without counting, so that the cost of a first opening stays out of the
  // medians.
  await timeToOpenChat(page, many)
  await timeToOpenChat(page, few)
  return [
    {
      name: 'opening a chat with 100,000 messages, beside one with 30',
      ...await measureMedians(ROUNDS, async () => [await timeToOpenChat(page, few), await timeToOpenChat(page, many)]),
      limit: 1.2,
    },
    {
      name: 'opening a group of 5,000 members, beside one of 5',
      ...await measureMedians(ROUNDS, async () => [await timeToOpenChat(page, small), await timeToOpenChat(page, large)]),
      limit: 1.2,
    },
  ]
}

/** Waits for the text given to `watchFor`. Returns the time by which it was drawn: one frame after its insertion. */
const drawnAt = (page: Page) => page.evaluate(() => (window as unknown as { drawn: Promise<number> }).drawn)

/**
 * Keeps the promise on `window` instead of returning it, since `evaluate` would otherwise wait for
 * the text before it could be sent. Call this before sending, then `drawnAt` for the result.
 */
function watchFor(page: Page, text: string): Promise<void> {
  return page.evaluate(({ text, frame }) => {
    Object.assign(window, { drawn: new Promise<number>((resolve) => {
      const changes = new MutationObserver(() => {
        if (!document.body.textContent!.includes(text))
          return
        changes.disconnect()
        // Adding `timeOrigin` turns the page's own clock into absolute time, so that it can be
        // compared with the sending time from another page.
        resolve(performance.timeOrigin + performance.now() + frame)
      })
      changes.observe(document.body, { childList: true, characterData: true, subtree: true })
    }) })
  }, { text, frame: FRAME_MS })
}

/** Opens a page that only displays the messages from its WebSocket, for comparison. */
async function openBarePage(app: BuiltApp, person: Person): Promise<Page> {
  const page = await (await app.openBrowserOf(person)).newPage()
  // An address of the same server that doesn't load the app
  await page.goto('/nothing')
  // Resolves with the first packet from the server, so the page is known to be receiving before
  // anything is sent to it.
  await page.evaluate(token => new Promise<void>((resolve) => {
    const socket = new WebSocket(`ws://${location.host}/im`)
    socket.onopen = () => {
      socket.send(JSON.stringify({ say: 'bind', token }))
    }
    socket.onmessage = ({ data }) => {
      resolve()
      // Packets without content add only an empty text.
      document.body.append(JSON.parse(data).content ?? '')
    }
  }), person.token)
  return page
}

async function measureDelivery(app: BuiltApp): Promise<Measure[]> {
  let telephone = 13910000000
  const newPerson = (name: string, friends: number[] = []) => app.dev<Person>('/dev/user', { telephone: String(++telephone), name, friends })
  // The friend has to exist first, because the second person is created with the friend's id.
  const [other, bareOther] = [await newPerson('林晓峰'), await newPerson('周明远')]
  const [me, bareMe] = [await newPerson('陈雨', [other.user.id]), await newPerson('苏晴', [bareOther.user.id])]

  const [mine, theirs] = await Promise.all([[me, other], [other, me]].map(async ([one, peer]) => {
    const page = await (await app.openBrowserOf(one)).newPage()
    await page.goto(`/${chatAddress(peer.user.id)}`)
    await page.getByRole('textbox', { name: '消息' }).waitFor()
    return page
  }))
  const [bareMine, bareTheirs] = [await openBarePage(app, bareMe), await openBarePage(app, bareOther)]

  // Shared by both ways of sending, so no text repeats. `watchFor` searches the whole page, where
  // earlier messages may remain, and 第1条 isn't contained in 第11条.
  let count = 0
  async function sendBare(): Promise<number> {
    const content = `第${++count}条`
    await watchFor(bareTheirs, content)
    // Takes the time right before the request and returns without waiting for the reply, as only
    // the arrival on the other page counts.
    const sent = await bareMine.evaluate(({ uid, content, token }) => {
      const sent = performance.timeOrigin + performance.now()
      fetch('/message', { method: 'POST', headers: { 'content-type': 'application/json', 'access-token': token }, body: JSON.stringify({ uid, content, format: 0 }) })
      return sent
    }, { uid: bareOther.user.id, content, token: bareMe.token })
    return await drawnAt(bareTheirs) - sent
  }
  async function sendInApp(): Promise<number> {
    const content = `第${++count}条`
    // Typing happens before the clock starts; the time runs from the click.
    await mine.getByRole('textbox', { name: '消息' }).fill(content)
    await watchFor(theirs, content)
    const sent = await mine.getByRole('button', { name: '发送', exact: true }).evaluate((button: HTMLElement) => {
      const sent = performance.timeOrigin + performance.now()
      button.click()
      return sent
    })
    return await drawnAt(theirs) - sent
  }

  // One uncounted message each way keeps first-time costs out of the medians.
  await sendBare()
  await sendInApp()
  return [{
    name: 'from "发送" to the bubble on the other side, beside one request, one push and one frame',
    ...await measureMedians(ROUNDS, async () => [await sendBare(), await sendInApp()]),
    limit: 2,
  }]
}

export default (): Promise<Measure[]> => withBuiltApp(async app => [...await measureDelivery(app), ...await measureOpening(app)])
