import type { BrowserContext, Page } from '@playwright/test'
import { driverTests } from '../src/db/drivers/driverTests'
import { chatAddress, chatWindow, message, sendMessage } from './chats'
import { damageDatabase } from './damageDatabase'
import { createFriends, createPerson, devRequest, openApp, receivedRequests, requestAs } from './people'
import { serveSources } from './sources'
import { expect, test } from './test'

// The tests of this file run one after the other, because they share one server for the sources.
test.describe.configure({ mode: 'default' })

const NO_FILES = 'StorageManager.prototype.getDirectory = () => Promise.reject(new DOMException("", "SecurityError"))'

let sources: Awaited<ReturnType<typeof serveSources>>

test.beforeAll(async () => {
  sources = await serveSources(8600)
})
test.afterAll(() => sources.close())

const insertTestRow = (page: Page) => sources.run<number | string>(page, 'e2e/storePage.ts', 'insertTestRow')

test('the browser\'s database passes the contract tests', async ({ page }) => {
  await sources.open(page)
  for (const name of Object.keys(driverTests))
    await test.step(name, () => sources.run(page, 'e2e/storePage.ts', 'runDriverTest', name))
})

test('the database is kept after a reload, and a second tab has to wait until the first one closes', async ({ page, context }) => {
  await sources.open(page)
  expect(await insertTestRow(page)).toBe(1)
  await page.reload()
  expect(await insertTestRow(page)).toBe(2)

  const second = await context.newPage()
  await sources.open(second)
  expect(await insertTestRow(second)).toBe('DatabaseBusy')
  await page.close()
  expect(await insertTestRow(second)).toBe(3)
})

test('a page that the browser keeps after leaving it releases the database, and reloads when it is shown again', async ({ page, context }) => {
  await sources.open(page)
  expect(await insertTestRow(page)).toBe(1)
  const dispatch = (type: string) => page.evaluate(type => void dispatchEvent(new PageTransitionEvent(type, { persisted: true })), type)
  await dispatch('pagehide')
  const second = await context.newPage()
  await sources.open(second)
  expect(await insertTestRow(second)).toBe(2)
  await Promise.all([page.waitForEvent('load'), dispatch('pageshow')])
})

/** Runs code in the database's worker before SQLite starts. */
const prepareWorker = (context: BrowserContext, code: string) => context.route(/\/worker(?:-[^/]+)?\.[jt]s/, async (route) => {
  const response = await route.fetch()
  await route.fulfill({ response, body: `${code};${await response.text()}` })
})

/** Lets a page invalidate the database's open files, as WebKit does when its network process restarts. */
const INVALID_FILES = `
  let isInvalid = false
  new BroadcastChannel('invalidate files').onmessage = () => isInvalid = true
  for (const name of ['read', 'write', 'flush', 'truncate', 'getSize']) {
    const work = FileSystemSyncAccessHandle.prototype[name]
    FileSystemSyncAccessHandle.prototype[name] = function (...values) {
      if (isInvalid)
        throw new DOMException('', 'InvalidStateError')
      return work.apply(this, values)
    }
  }
`

test('messages are stored again after the browser has invalidated the open files', async ({ page, context }) => {
  await prepareWorker(context, INVALID_FILES)
  await sources.open(page)
  expect(await sources.run(page, 'e2e/storePage.ts', 'writeAfterInvalidation')).toEqual([1, 2, 3])
})

test('a message counts as sent even if the files were invalidated before the response', async ({ browser, request }) => {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  const page = await openApp(browser, anna, chatAddress(bo), context => prepareWorker(context, INVALID_FILES))
  await page.route('**/message', async (route) => {
    const response = await route.fetch()
    await page.evaluate(() => new BroadcastChannel('invalidate files').postMessage(''))
    await route.fulfill({ response })
  })
  await sendMessage(page, '明早七点出发')
  await openApp(browser, bo, chatAddress(anna))
  await expect(message(page, '明早七点出发').getByLabel('已读')).toBeVisible()
})

test('private windows keep messages in memory, but never while a file with messages can\'t be reached', async ({ browser, request }) => {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  const [privateWindow, hers] = await Promise.all([
    openApp(browser, bo, chatAddress(anna), context => prepareWorker(context, NO_FILES)),
    openApp(browser, anna, chatAddress(bo)),
  ])
  await sendMessage(privateWindow, '明早七点出发')
  const messages = (page: Page) => chatWindow(page).getByRole('article')
  await expect(messages(hers)).toContainText(['明早七点出发'])
  await privateWindow.reload()
  await expect(messages(privateWindow)).toContainText(['明早七点出发'])
  await expect(privateWindow.getByRole('alertdialog')).toHaveCount(0)

  await prepareWorker(hers.context(), NO_FILES)
  await hers.reload()
  await expect(hers.getByRole('alertdialog')).toContainText('本地数据暂时无法打开，请重试。')
  await hers.context().unrouteAll()
  await hers.getByRole('button', { name: '重试' }).click()
  await expect(messages(hers)).toContainText(['明早七点出发'])
})

test('a full browser storage is reported', async ({ page, context }) => {
  await sources.open(page)
  const session = await context.newCDPSession(page)
  await session.send('Storage.overrideQuotaForOrigin', { origin: new URL(page.url()).origin, quotaSize: 10_000_000 })
  expect(await sources.run(page, 'e2e/storePage.ts', 'fillStorage')).toBe('DatabaseFull')
})

test('the app requests persistent storage for messages, also when space gets short', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await page.addInitScript(() => {
    StorageManager.prototype.persist = async () => Boolean(document.documentElement.dataset.keeps = 'yes')
  })
  await page.reload()
  await expect(page.locator('html[data-keeps]')).toBeAttached()
})

test('every account keeps its own chats after duplicate deliveries, reloads and account switches', async ({ browser, request }) => {
  const friend = await createPerson(request, '安娜')
  const [me, other] = [await createPerson(request, '林夏', [friend.user.id]), await createPerson(request, '博文')]
  const deliver = (id: number) => devRequest(request, 'packet', { userId: me.user.id, packet: { id, action: '0', sender: friend.user.id, receiver: me.user.id, content: '你好', format: 0 } })
  const page = await openApp(browser, me)
  const chat = page.getByRole('tabpanel', { name: '消息' }).getByRole('listitem')

  await deliver(8_000_001)
  await deliver(8_000_002)
  await expect(chat).toContainText(['[2条]安娜：你好'])
  await deliver(8_000_002)
  await deliver(8_000_003)
  await expect(chat).toContainText(['[3条]安娜：你好'])

  const signIn = async ({ user, token }: typeof me) => {
    await page.evaluate(([user, token]) => {
      localStorage.setItem('user', JSON.stringify(user))
      localStorage.setItem('accessToken', JSON.stringify(token))
    }, [user, token] as const)
    await page.reload()
  }
  await signIn(other)
  await expect(page.getByText('空无一人，快找个人聊聊吧~')).toBeVisible()
  await signIn(me)
  await expect(chat).toContainText(['[3条]安娜：你好'])
})

test('a database with a damaged start can be read with the start of a new one', async ({ page }) => {
  await sources.open(page)
  // The number of lost bytes: only the start of the file's header, or also the list of tables
  for (const lost of [16, 2000])
    expect(await sources.run(page, 'e2e/storePage.ts', 'readAfterDamage', lost)).toEqual(['明早七点出发', '还没发出'])
})

test('users with a damaged database can sign in, are informed, and get the chats stored on the server', async ({ browser, request }) => {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  const groupId = await requestAs(request, anna, 'POST', '/group', { name: '散步', idList: [bo.user.id] })
  await requestAs(request, bo, 'POST', '/message', { uid: anna.user.id, content: '明早七点出发', format: 0 })
  await requestAs(request, bo, 'POST', '/message/group', { groupId, content: '@安娜 走起', format: 0 })
  const page = await openApp(browser, anna, chatAddress(bo))
  await sendMessage(page, '好的')
  await expect.poll(() => requestAs(request, bo, 'GET', `/message/lookup/p2p?id=${anna.user.id}`)).toHaveLength(2)
  await expect.poll(() => receivedRequests(request, '/message/receive/all')).toContainEqual(expect.objectContaining({ answered: true }))

  await sources.open(page, page.url())
  await page.evaluate(damageDatabase, { userId: anna.user.id, bytes: 100_000 })
  await requestAs(request, bo, 'POST', '/message', { uid: anna.user.id, content: '带伞', format: 0 })
  await page.goto('/')
  const told = page.getByRole('alertdialog').filter({ hasText: '本机的聊天记录有损坏或丢失' })
  await told.getByRole('button', { name: '确定' }).click()
  const chats = page.getByRole('tabpanel', { name: '消息' }).getByRole('listitem')
  await expect(chats).toContainText(['[1条]博文：带伞', /散步.*安娜 走起/])
  await expect(chats.filter({ hasText: '有人@你' })).toHaveCount(0)
  await chats.first().getByRole('button').click()
  await expect(chatWindow(page).getByRole('article')).toContainText(['明早七点出发', '好的', '带伞'])
  await page.reload()
  await expect(chatWindow(page).getByRole('article')).toHaveCount(3)
  await expect(told).toHaveCount(0)
})

test('a database that never opens is replaced after several attempts', async ({ browser, request }) => {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  await requestAs(request, bo, 'POST', '/message', { uid: anna.user.id, content: '明早七点出发', format: 0 })
  const page = await openApp(browser, anna)
  await sources.open(page, page.url())
  // Puts a file in place of the database's folder, so that the database can't be opened. That works only once the
  // closed app has released the folder.
  await expect(() => page.evaluate(async (userId) => {
    const databases = await (await navigator.storage.getDirectory()).getDirectoryHandle('databases')
    await databases.removeEntry(String(userId), { recursive: true })
    await databases.getFileHandle(String(userId), { create: true })
  }, anna.user.id)).toPass()
  await page.goto('/')
  const dialog = page.getByRole('alertdialog')
  for (const name of ['重试', '重试', '重新建立', '确定']) {
    await dialog.getByRole('button', { name }).click()
    await expect(dialog).toHaveCount(0)
  }
  await expect(page.getByRole('tabpanel', { name: '消息' }).getByRole('listitem')).toContainText(['明早七点出发'])
})
