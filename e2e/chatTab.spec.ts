import type { APIRequestContext, Browser, Page } from '@playwright/test'
import type { Person } from './people'
import { createPerson, devRequest, expectPage, openApp, simulatePhoneEvent, tabButton } from './people'
import { expect, test } from './test'

const tabPanel = (page: Page, name: string) => page.getByRole('tabpanel', { name })
const chats = (page: Page) => tabPanel(page, '消息').getByRole('listitem')
const chatInList = (page: Page, name: string) => chats(page).filter({ hasText: name })

let lastId = 9_000_000

function deliverPacket(request: APIRequestContext, to: Person, packet: object) {
  return devRequest(request, 'packet', { userId: to.user.id, packet: { id: ++lastId, receiver: String(to.user.id), format: 0, ...packet } })
}

const deliverMessage = (request: APIRequestContext, to: Person, from: Person, content: string) =>
  deliverPacket(request, to, { action: '0', sender: String(from.user.id), title: JSON.stringify({ name: from.user.name }), content })

/** Delivers a message that the user sent on another device. It marks the chat as read. */
const deliverOwnMessage = (request: APIRequestContext, me: Person, to: Person, content: string) =>
  deliverPacket(request, me, { action: '109', sender: String(me.user.id), extra: String(to.user.id), content })

async function openChatMenu(page: Page, name: string) {
  await chatInList(page, name).getByRole('button').click({ delay: 600 })
  const menu = await page.getByRole('menu').boundingBox()
  const row = await chatInList(page, name).boundingBox()
  expect(menu!.y + menu!.height <= row!.y + 1 || menu!.y >= row!.y + row!.height - 1, 'the menu stands beside the row').toBe(true)
}

const selectMenuItem = (page: Page, item: string) => page.getByRole('menuitem', { name: item }).click()

async function openAppWithFriends(request: APIRequestContext, browser: Browser, names: string[], before = async (_me: Person, _friends: Person[]) => {}) {
  const friends: Person[] = []
  for (const name of names)
    friends.push(await createPerson(request, name))
  const me = await createPerson(request, '林夏', friends.map(({ user }) => user.id))
  await before(me, friends)
  const page = await openApp(browser, me)
  await expect(tabPanel(page, '消息').getByText('空无一人，快找个人聊聊吧~')).toBeVisible({ timeout: 30_000 })
  return { me, friends, page }
}

test('new messages move a chat up; pinning, reading and deleting update the list and its badges', async ({ browser, request }) => {
  const { me, friends: [anna, bo], page } = await openAppWithFriends(request, browser, ['安娜', '博文'])
  await deliverMessage(request, me, anna, '早')
  await deliverMessage(request, me, bo, '<img src=x onerror=alert(1)>{微笑}')
  await expect(chats(page)).toContainText(['博文', '安娜'])
  await expect(chatInList(page, '博文')).toContainText('[1条]博文：<img src=x onerror=alert(1)>')
  await expect(chatInList(page, '博文').getByAltText('{微笑}')).toBeVisible()
  await deliverMessage(request, me, anna, '在吗')
  await expect(chats(page)).toContainText(['安娜', '博文'])
  await expect(tabButton(page, '聊天')).toContainText('3')

  await openChatMenu(page, '博文')
  await selectMenuItem(page, '设为置顶')
  await expect(chats(page)).toContainText(['博文', '安娜'])
  await openChatMenu(page, '博文')
  await selectMenuItem(page, '取消置顶')
  await expect(chats(page)).toContainText(['安娜', '博文'])

  await openChatMenu(page, '博文')
  await selectMenuItem(page, '设为已读')
  await expect(chatInList(page, '博文')).not.toContainText('[1条]')
  await expect(tabButton(page, '聊天')).toContainText('2')

  await openChatMenu(page, '安娜')
  await selectMenuItem(page, '删除')
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  await expect(chats(page)).toHaveCount(1)
  await expect(tabButton(page, '聊天')).toHaveText('聊天')
  await deliverMessage(request, me, anna, '又是我')
  await expect(chatInList(page, '安娜')).toContainText('[1条]')
  await expect(tabButton(page, '聊天')).toContainText('1')
})

test('a friend\'s new name and avatar appear in all places', async ({ browser, request }) => {
  const { me, friends: [anna], page } = await openAppWithFriends(request, browser, ['安娜'])
  const ofAnna = (what: object) => deliverPacket(request, me, { sender: String(anna.user.id), ...what })
  await deliverMessage(request, me, anna, '早')
  await expect(chatInList(page, '安娜')).toContainText('安娜：早')
  await chatInList(page, '安娜').getByRole('button').click()
  const open = page.locator('[data-page]:not([inert])')
  await expect(open.getByRole('heading', { name: '安娜' })).toBeVisible()

  await ofAnna({ action: '103', content: '安妮' })
  await ofAnna({ action: '102' })
  await expect(open.getByRole('heading', { name: '安妮' })).toBeVisible()
  const newPicture = new RegExp(`${anna.user.id}\\?random=1`)
  await expect(open.getByRole('article').locator('img').first()).toHaveAttribute('src', newPicture)
  await open.getByRole('button', { name: '返回' }).click()
  await expect(chatInList(page, '安妮')).toContainText('安妮：早')
  await expect(chatInList(page, '安妮').locator('img').first()).toHaveAttribute('src', newPicture)
  await page.getByRole('tab', { name: '通讯录' }).click()
  await expect(tabPanel(page, '通讯录').getByRole('listitem')).toHaveText(['安妮'])
})

test('a muted chat displays a dot and isn\'t counted on the tab', async ({ browser, request }) => {
  const { me, friends: [anna], page } = await openAppWithFriends(request, browser, ['安娜'], async (me, [anna]) => {
    await request.post('/notification/silent', { headers: { 'access-token': me.token }, data: { targetId: anna.user.id, type: 1 } })
  })
  for (const text of ['一', '二', '三'])
    await deliverMessage(request, me, anna, text)
  await expect(chatInList(page, '安娜')).toContainText('[3条]')
  await expect(chatInList(page, '安娜').getByRole('img', { name: '有新消息' })).toBeVisible()
  await expect(chatInList(page, '安娜').getByAltText('免打扰')).toBeVisible()
  await expect(tabButton(page, '聊天')).toHaveText('聊天')
})

test('double taps on the tab scroll from one unread chat to the next', async ({ browser, request }) => {
  const { me, friends: [low, high, ...others], page } = await openAppWithFriends(request, browser, ['下面', '上面', ...Array.from({ length: 14 }, (_, index) => `朋友${index}`)])
  await deliverMessage(request, me, low, '我在最下面')
  for (const other of others.slice(2))
    await deliverOwnMessage(request, me, other, '好')
  await deliverMessage(request, me, high, '我在上面')
  for (const other of others.slice(0, 2))
    await deliverOwnMessage(request, me, other, '好')
  await expect(chats(page).nth(2)).toContainText('上面')
  for (const name of ['上面', '下面', '上面']) {
    await tabButton(page, '聊天').dblclick()
    await expect(chatInList(page, name)).toBeInViewport({ ratio: 1 })
    await expect(chatInList(page, name === '上面' ? '下面' : '上面')).not.toBeInViewport()
  }
})

/** Swipes horizontally across the screen. */
async function swipe(page: Page, from: number, to: number) {
  const devtools = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints: x === undefined ? [] : [{ x, y: 400 }] })
  await touch('touchStart', from)
  for (let step = 1; step <= 10; step++)
    await touch('touchMove', from + (to - from) * step / 10)
  await touch('touchEnd')
}

test('tabs and swipes switch between chats and contacts, and the letter bar follows the list', async ({ browser, request }) => {
  const surnames = [...'陈李王张刘周吴郑孙赵林黄何高郭马罗梁宋谢韩唐冯于董萧程曹袁邓许傅沈曾彭吕苏卢蒋蔡']
  const { page } = await openAppWithFriends(request, browser, surnames.map(name => `${name}一诺`))
  await page.getByRole('tab', { name: '通讯录' }).click()
  const book = tabPanel(page, '通讯录')
  await expect(book.getByRole('button')).toContainText(['新的朋友', '群聊', '公众号', '蔡一诺'])
  const letters = book.getByRole('slider', { name: '字母索引' })
  await expect(letters).toHaveText('C D F G H J L M P S T W X Y Z')
  await letters.getByText('Z').click()
  await expect(book.getByText('曾一诺')).toBeInViewport()
  await swipe(page, 60, 340)
  await expect(page.getByRole('tab', { name: '消息' })).toHaveAttribute('aria-selected', 'true')
  await expect(tabPanel(page, '消息').getByText('空无一人，快找个人聊聊吧~')).toBeInViewport()
  await page.getByRole('tab', { name: '通讯录' }).click()
  await expect(book.getByText('曾一诺')).toBeInViewport()
})

test('a friend request is counted in the contacts and on the tab', async ({ browser, request }) => {
  const { me, page } = await openAppWithFriends(request, browser, [])
  const stranger = await createPerson(request, '新来的人')
  await request.post(`/friend/apply/${me.user.userKey}`, { headers: { 'access-token': stranger.token }, data: { message: '你好' } })
  await expect(page.getByRole('tab', { name: '通讯录' })).toContainText('1')
  await expect(tabButton(page, '聊天')).toContainText('1')
  await page.getByRole('tab', { name: '通讯录' }).click()
  await expect(tabPanel(page, '通讯录').getByRole('button', { name: '新的朋友' })).toContainText('1')
})

test('the "+" menu lists five entries, and closes on an outside tap or the back key', async ({ browser, request }) => {
  const { page } = await openAppWithFriends(request, browser, [])
  const more = page.getByRole('button', { name: '更多操作' })
  await more.click()
  await expect(page.getByRole('menuitem')).toHaveText(['添加朋友', '创建群聊', '发表动态', '扫一扫', '二维码名片'])
  await page.mouse.click(30, 700)
  await expect(page.getByRole('menu')).toBeHidden()
  await more.click()
  await simulatePhoneEvent(page, 'back')
  await expect(page.getByRole('menu')).toBeHidden()
  await more.click()
  await page.getByRole('menuitem', { name: '添加朋友' }).click()
  await expectPage(page, 'pages/search/addfriend')
})

test('the chats of the last session are displayed before the database is open, and disappear after signing out', async ({ browser, request }) => {
  const { me, friends: [anna], page } = await openAppWithFriends(request, browser, ['安娜'])
  await deliverMessage(request, me, anna, '早')
  await expect(chatInList(page, '安娜')).toContainText('安娜：早')
  await expect.poll(() => page.evaluate(() => localStorage.getItem('firstScreen'))).toContain('早')

  let open = () => {}
  const opened = new Promise<void>(resolve => open = resolve)
  await page.route('**/*worker*', async (route) => {
    await opened
    await route.continue()
  })
  await page.reload({ waitUntil: 'commit' })
  await expect(chatInList(page, '安娜')).toContainText('安娜：早')
  await deliverMessage(request, me, anna, '在吗')
  open()
  await expect(chatInList(page, '安娜')).toContainText('安娜：在吗')

  await page.evaluate(() => localStorage.removeItem('accessToken'))
  await page.reload()
  await expect.poll(() => page.evaluate(() => [localStorage.getItem('firstScreen'), localStorage.getItem('firstPicture')])).toEqual([null, null])
})

test('the chats are displayed before the app has loaded, and a tap on one opens it', async ({ browser, request }) => {
  const { me, friends: [anna, bo], page } = await openAppWithFriends(request, browser, ['安娜', '博文'])
  await deliverMessage(request, me, anna, '<b>早</b>')
  await deliverMessage(request, me, bo, '晚安')
  await expect.poll(() => page.evaluate(() => localStorage.getItem('firstPicture'))).toContain('晚安')

  let load = () => {}
  const loaded = new Promise<void>(resolve => load = resolve)
  await page.route('**/assets/index-*.js', async (route) => {
    await loaded
    await route.continue()
  })
  await page.reload({ waitUntil: 'commit' })
  await expect(chatInList(page, '安娜')).toContainText('安娜：<b>早</b>')
  await chatInList(page, '安娜').click()
  load()
  await expectPage(page, 'pages/dialog/index')
  expect(page.url()).toContain(`id=${anna.user.id}`)
})
