import type { Page } from '@playwright/test'
import { contract } from '../src/db/drivers/contract'
import { chat, chatWith, say } from './chats'
import { damage } from './damage'
import { appOf, ask, dev, newFriends, newPerson, requestsTo } from './people'
import { serveSources } from './sources'
import { expect, test } from './test'

// One server of the sources is enough for all of them.
test.describe.configure({ mode: 'default' })

let sources: Awaited<ReturnType<typeof serveSources>>

test.beforeAll(async () => {
  sources = await serveSources(8600)
})
test.afterAll(() => sources.close())

const addNote = (page: Page) => sources.run<number | string>(page, 'e2e/storePage.ts', 'addNote')

test('the browser\'s database keeps the contract', async ({ page }) => {
  await sources.open(page)
  for (const name of Object.keys(contract))
    await test.step(name, () => sources.run(page, 'e2e/storePage.ts', 'keepContract', name))
})

test('a reload keeps the database, a second tab has to wait for the first one to close', async ({ page, context }) => {
  await sources.open(page)
  expect(await addNote(page)).toBe(1)
  await page.reload()
  expect(await addNote(page)).toBe(2)

  const second = await context.newPage()
  await sources.open(second)
  expect(await addNote(second)).toBe('DatabaseBusy')
  await page.close()
  expect(await addNote(second)).toBe(3)
})

test('a browser without room says so', async ({ page, context }) => {
  await sources.open(page)
  const session = await context.newCDPSession(page)
  await session.send('Storage.overrideQuotaForOrigin', { origin: new URL(page.url()).origin, quotaSize: 10_000_000 })
  expect(await sources.run(page, 'e2e/storePage.ts', 'fill')).toBe('DatabaseFull')
})

test('the browser is asked to keep the messages, also when room gets short', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  await page.addInitScript(() => {
    StorageManager.prototype.persist = async () => Boolean(document.documentElement.dataset.keeps = 'yes')
  })
  await page.reload()
  await expect(page.locator('html[data-keeps]')).toBeAttached()
})

test('each account keeps its own chats, over second deliveries, reloads and the use by another', async ({ browser, request }) => {
  const friend = await newPerson(request, '安娜')
  const [me, other] = [await newPerson(request, '林夏', [friend.user.id]), await newPerson(request, '博文')]
  const deliver = (id: number) => dev(request, 'packet', { userId: me.user.id, packet: { id, action: '0', sender: friend.user.id, receiver: me.user.id, content: '你好', format: 0 } })
  const page = await appOf(browser, me)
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

test('a database that has lost its beginning is read through that of a new one', async ({ page }) => {
  await sources.open(page)
  // The mark of a database, and the list of its tables
  for (const lost of [16, 2000])
    expect(await sources.run(page, 'e2e/storePage.ts', 'loseBeginning', lost)).toEqual(['明早七点出发', '还没发出'])
})

test('whoever\'s database is damaged gets in, reads so, and finds the chats that the server keeps', async ({ browser, request }) => {
  const [anna, bo] = await newFriends(request, '安娜', '博文')
  const groupId = await ask(request, anna, 'POST', '/group', { name: '散步', idList: [bo.user.id] })
  await ask(request, bo, 'POST', '/message', { uid: anna.user.id, content: '明早七点出发', format: 0 })
  await ask(request, bo, 'POST', '/message/group', { groupId, content: '@安娜 走起', format: 0 })
  const page = await appOf(browser, anna, chatWith(bo))
  await say(page, '好的')
  await expect.poll(() => ask(request, bo, 'GET', `/message/lookup/p2p?id=${anna.user.id}`)).toHaveLength(2)
  await expect.poll(() => requestsTo(request, '/message/receive/all')).toContainEqual(expect.objectContaining({ answered: true }))

  await sources.open(page, page.url())
  await page.evaluate(damage, { userId: anna.user.id, bytes: 100_000 })
  await ask(request, bo, 'POST', '/message', { uid: anna.user.id, content: '带伞', format: 0 })
  await page.goto('/')
  const told = page.getByRole('alertdialog').filter({ hasText: '本机的聊天记录有损坏或丢失' })
  await told.getByRole('button', { name: '确定' }).click()
  const chats = page.getByRole('tabpanel', { name: '消息' }).getByRole('listitem')
  await expect(chats).toContainText(['[1条]博文：带伞', /散步.*安娜 走起/])
  await expect(chats.filter({ hasText: '有人@我' })).toHaveCount(0)
  await chats.first().getByRole('button').click()
  await expect(chat(page).getByRole('article')).toContainText(['明早七点出发', '好的', '带伞'])
  await page.reload()
  await expect(chat(page).getByRole('article')).toHaveCount(3)
  await expect(told).toHaveCount(0)
})

test('whoever\'s database never opens gets a new one after some tries', async ({ browser, request }) => {
  const [anna, bo] = await newFriends(request, '安娜', '博文')
  await ask(request, bo, 'POST', '/message', { uid: anna.user.id, content: '明早七点出发', format: 0 })
  const page = await appOf(browser, anna)
  await sources.open(page, page.url())
  // A file stands where the browser's folder should be, once the app that has just gone lets go of that one.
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
