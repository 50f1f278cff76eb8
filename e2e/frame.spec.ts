import type { BrowserContext } from '@playwright/test'
import { plainRoutes } from '../scripts/pages'
import { chatWith, message, say } from './chats'
import { appOf, ask, atRest, button, field, follow, newFriends, newPerson, onPage, onTop, open, panel, tab } from './people'
import { expect, test } from './test'

test('without a sign-in the chat tab gives way to the welcome page, until the panel places a token', async ({ page, request }) => {
  await page.addInitScript(() => {
    const seen = new Set<string>()
    Object.assign(window, { seen })
    new MutationObserver(() => document.querySelectorAll<HTMLElement>('[data-page]').forEach(one => seen.add(one.dataset.page!))).observe(document, { childList: true, subtree: true })
  })
  await page.goto('/')
  await expect(page.getByText('简单 · 好用 · 随时聊')).toBeVisible()
  expect(await page.evaluate(() => [...(window as unknown as { seen: Set<string> }).seen])).toEqual(['pages/index/index', 'pages/auth/login_arr'])
  await expect(page.getByRole('button', { name: '登录' })).toBeVisible()
  await expect(page.getByRole('button', { name: '注册' })).toBeVisible()
  await page.goto('/#/pages/dialog/index?id=1')
  await expect(page.getByText('简单 · 好用 · 随时聊')).toBeVisible()
  await panel(page, 'signIn', await newPerson(request, '林夏'))
  await onPage(page, 'pages/index/index')
})

test('runs in a web view of some years ago, and tells who has an older one', async ({ page, request }) => {
  await page.addInitScript(() => {
    const lacks: [object, string[]][] = [
      [Array.prototype, ['at', 'findLast', 'findLastIndex', 'toReversed', 'toSorted', 'toSpliced']],
      [String.prototype, ['at']],
      [Object, ['hasOwn', 'groupBy']],
      [AbortSignal, ['timeout', 'any']],
      [Crypto.prototype, ['randomUUID']],
      [globalThis, ['structuredClone']],
    ]
    lacks.forEach(([owner, names]) => names.forEach(name => Reflect.deleteProperty(owner, name)))
  })
  const faults: string[] = []
  page.on('pageerror', ({ message }) => faults.push(message))
  await page.goto('/')
  await expect(page.getByText('简单 · 好用 · 随时聊')).toBeVisible()
  const [anna, bo] = await newFriends(request, '安娜', '博文')
  await panel(page, 'signIn', anna)
  await onPage(page, 'pages/index/index')
  for (const name of ['动态', '直播', '生态', '我的']) {
    await tab(page, name).click()
    await atRest(page)
  }
  await open(page, chatWith(bo).slice(2))
  await say(page, '你好')
  await expect(message(page, '你好')).toBeVisible()
  expect(faults).toEqual([])

  await page.addInitScript(() => void (CSS.supports = () => false))
  await page.goto('/?older')
  await expect(page.getByRole('heading', { name: '系统组件版本过低' })).toBeVisible()
})

test('a route without a page opens with its title, and what is no route leaves the top one', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  await onPage(page, 'pages/index/index')
  for (const { path, title } of plainRoutes().filter(({ tab, title }) => tab === undefined && title).slice(0, 5)) {
    await open(page, `/${path}`)
    await onPage(page, path)
    await expect(onTop(page).getByRole('heading', { name: title! }).first()).toBeVisible()
    await panel(page, 'back')
    await onPage(page, 'pages/index/index')
  }
  await open(page, '/pages/nowhere')
  await onPage(page, 'pages/index/index')
})

test('the browser closes one page a step, a reload opens the page in the address', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  await onPage(page, 'pages/index/index')
  await open(page, '/pages/rtc/callDetail')
  await open(page, '/pages/vip/index?name=A%26B')
  await onPage(page, 'pages/vip/index')
  await page.reload()
  await onPage(page, 'pages/vip/index')
  expect(page.url()).toContain('name=A%26B')
  await page.goBack()
  await onPage(page, 'pages/index/index')
  await open(page, '/pages/rtc/callDetail')
  await open(page, '/pages/vip/index')
  await page.goBack()
  await onPage(page, 'pages/rtc/callDetail')

  // What lies above the lowest page closes first; a further step leaves the app.
  await page.goBack()
  await button(page, '更多操作').click()
  await expect(page.getByText('创建群聊')).toBeVisible()
  await page.goBack()
  await expect(page.getByText('创建群聊')).toBeHidden()
  await onPage(page, 'pages/index/index')
  await page.goBack()
  await expect(page).toHaveURL('about:blank')
})

test('who still runs the version before can load the new one', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  await onPage(page, 'pages/index/index')
  await page.route('**/assets/**', route => route.fulfill({ status: 404 }))
  await page.route('/', route => route.fulfill({ body: '<script type="module" src="/assets/index-new.js"></script>' }))
  await open(page, '/pages/member/setting')
  const offer = page.getByRole('alertdialog').filter({ hasText: '新版本' })
  await expect(offer).toBeVisible()
  await page.unrouteAll()
  await offer.getByRole('button', { name: '刷新' }).click()
  await expect(onTop(page).getByText('账号与安全')).toBeVisible()
})

test('a first start goes on by itself after the connection was cut, and so does a page that didn\'t open, with what was typed', async ({ browser, request }) => {
  const [me, anna] = await newFriends(request, '林夏', '安娜')
  await ask(request, anna, 'POST', '/message', { uid: me.user.id, content: '明早七点出发', format: 0 })
  const cut = (context: BrowserContext, files: RegExp, isCut: () => boolean) =>
    context.route(files, route => isCut() ? route.abort('connectionreset') : route.continue())
  // The connection is lost with the first file behind those that the start begins with, and comes back.
  let backAt = 0
  const page = await appOf(browser, me, '/', context => cut(context, /assets\/(?!index-)/, () => Date.now() < (backAt ||= Date.now() + 2000)))
  await expect(page.getByRole('tabpanel', { name: '消息' }).getByText('明早七点出发')).toBeVisible()
  await expect(page.getByRole('alertdialog')).toHaveCount(0)
  await page.getByRole('tab', { name: '通讯录' }).click()
  await expect(page.getByRole('tabpanel', { name: '通讯录' }).getByText('安娜')).toBeVisible()

  await open(page, '/pages/album/post')
  await field(page, '想记录点什么...').fill('周末去爬山')
  let isCut = true
  await cut(page.context(), /assets\/nearby/, () => isCut)
  await follow(onTop(page).getByRole('button', { name: '分享位置' }))
  await expect(onTop(page).getByText('页面没有打开')).toBeVisible()
  isCut = false
  await button(page, '重试').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '刷新' }).click()
  await expect(field(page, '想记录点什么...')).toHaveValue('周末去爬山')
  await follow(onTop(page).getByRole('button', { name: '分享位置' }))
  await onPage(page, 'pages/map/nearby')
  await expect(onTop(page).getByText('页面没有打开')).toHaveCount(0)
})

test('what no page has needed yet is there without a connection', async ({ page, request }) => {
  await page.clock.install()
  await page.goto('/')
  await expect(page.getByText('简单 · 好用 · 随时聊')).toBeVisible()
  const parts: string[] = await (await request.get('/parts.json')).json()
  const fetched = new Set<string>()
  page.on('requestfinished', one => fetched.add(new URL(one.url()).pathname.slice(1)))
  await page.clock.fastForward(30_000)
  await expect.poll(() => parts.filter(part => !fetched.has(part))).toEqual([])
  await page.context().setOffline(true)
  await open(page, '/pages/auth/register')
  await expect(onTop(page).getByPlaceholder('请输入昵称')).toBeVisible()
})

test('tabs switch, and the back key on a tab sends the app to the back', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  for (const [name, path] of [['动态', 'pages/dynamics/index'], ['直播', 'pages/live/live_list'], ['生态', 'pages/index/moments'], ['我的', 'pages/index/center'], ['聊天', 'pages/index/index']]) {
    const tab = onTop(page).getByRole('button', { name, exact: true })
    await tab.click()
    await onPage(page, path)
    await expect(onTop(page).locator('[aria-current=page]')).toHaveText(name)
  }
  await panel(page, 'back')
  await panel(page, 'show')
  await onPage(page, 'pages/index/index')
})

test('a camera refused for good leads to the settings, and the card goes too', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  await onPage(page, 'pages/index/index')
  await panel(page, 'permission', { name: 'camera', state: 'blocked' })
  await open(page, '/pages/index/scan')
  const dialog = page.getByRole('alertdialog')
  await expect(dialog).toContainText('您未开启相机权限, 请去设置-权限管理开启权限')
  await dialog.getByRole('button', { name: '取消' }).click()
  await expect(dialog).toBeHidden()
  await expect(page.getByText('相机权限说明')).toBeHidden()
})

test('pages below others keep their scroll position and what was typed', async ({ page }) => {
  await page.goto('/#/pages/member/agreement?type=privacy')
  await onPage(page, 'pages/member/agreement')
  const scroller = page.locator('[data-page="pages/member/agreement"] .scroller')
  await expect(async () => {
    await scroller.evaluate(box => box.scrollTop = 700)
    expect(await scroller.evaluate(box => box.scrollTop)).toBe(700)
  }).toPass()
  await open(page, '/pages/auth/register')
  await onTop(page).getByPlaceholder('请输入昵称').fill('林夏')
  await open(page, '/pages/auth/forgot_password')
  await open(page, '/pages/auth/kvt_login')
  for (const _ of [1, 2])
    await panel(page, 'back')
  await expect(onTop(page).getByPlaceholder('请输入昵称')).toHaveValue('林夏')
  await panel(page, 'back')
  await onPage(page, 'pages/member/agreement')
  expect(await scroller.evaluate(box => box.scrollTop)).toBe(700)
})

test('refusals, an expired sign-in and a lost connection each say what they must', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  await onPage(page, 'pages/index/index')
  const hint = page.getByRole('status').filter({ has: page.locator('.failure') })
  const fail = (fault: object) => request.post('/dev/fault', { data: { path: '/user/logout', ...fault } })
  await open(page, '/pages/member/setting')
  const leave = async () => {
    await onTop(page).getByText('退出登录').click()
    await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  }

  await fail({ mode: 'refuse', message: '余额不足' })
  await leave()
  await expect(hint).toHaveText('余额不足')
  await expect(hint).toBeHidden({ timeout: 3000 })
  await open(page, '/pages/member/data_synchronization')
  await page.route('**/account/data*', route => route.abort(), { times: 1 })
  await onTop(page).getByText('开启同步').click()
  await expect(hint).toHaveText('网络连接失败，请稍后重试')
  await panel(page, 'back')
  await fail({ mode: 'refuse', code: 401, message: '登录已过期' })
  await leave()
  await expect(page.getByText('简单 · 好用 · 随时聊')).toBeVisible()
  await expect(hint).toBeHidden()
})
