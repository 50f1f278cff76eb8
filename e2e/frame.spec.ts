/*
 * Drives the app in a real browser through starting, moving between pages, reloading, losing the
 * connection and taking a call. Most tests create people on the server, open the app as one of
 * them and then compare the top page with an expected route. Failures are staged by intercepting
 * requests in the browser, by cutting the network or by telling the development server to refuse.
 * Init scripts must be added before the load they are meant for, and waits for a reload or a
 * response must begin before the step that causes it.
 */
import type { BrowserContext } from '@playwright/test'
import { routesWithoutPage } from '../scripts/pages'
import { chatAddress, message, sendMessage } from './chats'
import { button, createFriends, createPerson, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, requestAs, simulatePhoneEvent, tabButton, tapAndPause, topPage, waitForAnimations } from './people'
import { expect, test } from './test'

test('signed-out users see the welcome page in place of the chats, until the development panel signs them in', async ({ page, request }) => {
  await page.addInitScript(() => {
    // The set lives in the page and keeps insertion order, so it records which pages appeared and
    // in which order, even those replaced before an assertion could look.
    const seen = new Set<string>()
    Object.assign(window, { seen })
    new MutationObserver(() => document.querySelectorAll<HTMLElement>('[data-page]').forEach(one => seen.add(one.dataset.page!))).observe(document, { childList: true, subtree: true })
  })
  await page.goto('/')
  await expect(page.getByText('简单 · 好用 · 随时聊')).toBeVisible()
  // The comparison is exact: a third page that appeared for a moment, or the two in reverse order,
  // would fail here.
  expect(await page.evaluate(() => [...(window as unknown as { seen: Set<string> }).seen])).toEqual(['pages/index/index', 'pages/auth/login_arr'])
  await expect(page.getByRole('button', { name: '登录' })).toBeVisible()
  await expect(page.getByRole('button', { name: '注册' })).toBeVisible()
  // Only the part after `#` changes, so the document isn't loaded again. A signed-out user who
  // follows a link to a chat must still end on the welcome page.
  await page.goto('/#/pages/dialog/index?id=1')
  await expect(page.getByText('简单 · 好用 · 随时聊')).toBeVisible()
  await simulatePhoneEvent(page, 'signIn', await createPerson(request, '林夏'))
  await expectPage(page, 'pages/index/index')
})

test('the app runs in web views that are some years old, and explains how to update older ones', async ({ page, request }) => {
  await page.addInitScript(() => {
    // Each entry pairs an owner with the names removed from it. Init scripts run before the page's
    // own scripts, so the app starts without these functions and has to bring its own replacements
    // or do without.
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
  // Collects uncaught errors during the whole tour and compares them at its end. A missing
  // function may break a handler while the page still looks right.
  const faults: string[] = []
  page.on('pageerror', ({ message }) => faults.push(message))
  await page.goto('/')
  await expect(page.getByText('简单 · 好用 · 随时聊')).toBeVisible()
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  await simulatePhoneEvent(page, 'signIn', anna)
  await expectPage(page, 'pages/index/index')
  for (const name of ['动态', '直播', '生态', '我的']) {
    await tabButton(page, name).click()
    await waitForAnimations(page)
  }
  // `openPage` takes addresses such as `/pages/vip/index`, so the leading `/#` of the chat's
  // address is cut off.
  await openPage(page, chatAddress(bo).slice(2))
  await sendMessage(page, '你好')
  await expect(message(page, '你好')).toBeVisible()
  expect(faults).toEqual([])

  const explained = page.getByRole('heading', { name: '系统组件版本过低' })
  // Init scripts add up and take effect at the next load only. The functions removed above are
  // still missing then, but the app coped with that, so the explanation comes from the missing
  // `CompressionStream`.
  await page.addInitScript(() => Reflect.deleteProperty(globalThis, 'CompressionStream'))
  await page.goto('/?iOS-16.3')
  await expect(explained).toBeVisible()
  // Answers no to every question about a CSS feature, whatever the browser can really do.
  await page.addInitScript(() => void (CSS.supports = () => false))
  await page.goto('/?older')
  await expect(explained).toBeVisible()
})

test('a route without a page of its own opens with its title, and an unknown route changes nothing', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await expectPage(page, 'pages/index/index')
  // Leaves out tabs and routes without a title, since the heading is compared with the title, and
  // takes at most five of the rest. Each round goes back to the start page, so the next one begins
  // from the same state.
  for (const { path, title } of routesWithoutPage().filter(({ tab, title }) => tab === undefined && title).slice(0, 5)) {
    await openPage(page, `/${path}`)
    await expectPage(page, path)
    await expect(topPage(page).getByRole('heading', { name: title! }).first()).toBeVisible()
    await simulatePhoneEvent(page, 'back')
    await expectPage(page, 'pages/index/index')
  }
  await openPage(page, '/pages/nowhere')
  await expectPage(page, 'pages/index/index')
})

test('the browser\'s back button closes one page at a time, and reloading opens the page in the address bar', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await expectPage(page, 'pages/index/index')
  await openPage(page, '/pages/rtc/callDetail')
  // `%26` is an encoded `&`. If it were decoded on the way through the address bar, `name=A&B`
  // would be read as the name `A` and a second parameter `B`.
  await openPage(page, '/pages/vip/index?name=A%26B')
  await expectPage(page, 'pages/vip/index')
  await page.reload()
  await expectPage(page, 'pages/vip/index')
  expect(page.url()).toContain('name=A%26B')
  // Before the reload, the call details lay between the start page and this one. The reload
  // restores only the page in the address, so one step back leads straight to the start page.
  await page.goBack()
  await expectPage(page, 'pages/index/index')
  await openPage(page, '/pages/rtc/callDetail')
  await openPage(page, '/pages/vip/index')
  // The same two pages without a reload in between: now one step back must stop at the call
  // details.
  await page.goBack()
  await expectPage(page, 'pages/rtc/callDetail')

  // The back button closes upper pages and open menus first. On the start page, it leaves the app.
  await page.goBack()
  await button(page, '更多操作').click()
  await expect(page.getByText('创建群聊')).toBeVisible()
  await page.goBack()
  await expect(page.getByText('创建群聊')).toBeHidden()
  await expectPage(page, 'pages/index/index')
  // `about:blank` is where the browser tab was before the app. Getting there in one step shows
  // that the closed pages and the menu left no entries behind in the browser's history.
  await page.goBack()
  await expect(page).toHaveURL('about:blank')
})

test('users of an outdated version can load the new one', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await expectPage(page, 'pages/index/index')
  // Set up after the start, so that only files requested from now on are missing, as after a
  // deployment that replaced them.
  await page.route('**/assets/**', route => route.fulfill({ status: 404 }))
  // The start page now names a different script from the running one, which distinguishes a new
  // version from a mere loss of connection.
  await page.route('/', route => route.fulfill({ body: '<script type="module" src="/assets/index-new.js"></script>' }))
  await openPage(page, '/pages/member/setting')
  const offer = page.getByRole('alertdialog').filter({ hasText: '新版本' })
  await expect(offer).toBeVisible()
  // The reload needs the real start page and its files, so the interceptions have to go before the
  // button is pressed.
  await page.unrouteAll()
  await offer.getByRole('button', { name: '刷新' }).click()
  await expect(topPage(page).getByText('账号与安全')).toBeVisible()
})

test('after a lost connection, the first start and the opening of a page continue by themselves, and typed text is kept', async ({ browser, request }) => {
  const [me, anna] = await createFriends(request, '林夏', '安娜')
  await requestAs(request, anna, 'POST', '/message', { uid: me.user.id, content: '明早七点出发', format: 0 })
  // `isCut` is asked anew for each matching request, so a test can restore the connection by
  // changing a variable, without removing the route.
  const cut = (context: BrowserContext, files: RegExp, isCut: () => boolean) =>
    context.route(files, route => isCut() ? route.abort('connectionreset') : route.continue())
  // The connection fails with the first file that is loaded after the start files, and returns later.
  let backAt = 0
  // `||=` sets the end of the outage once, at the first matching request. If that comes at 5000
  // ms, `backAt` becomes 7000: a request at 6500 is aborted, one at 7000 goes through. The
  // lookahead spares files that begin with `index-`.
  const page = await openApp(browser, me, '/', context => cut(context, /assets\/(?!index-)/, () => Date.now() < (backAt ||= Date.now() + 2000)))
  await expect(page.getByRole('tabpanel', { name: '消息' }).getByText('明早七点出发')).toBeVisible()
  await expect(page.getByRole('alertdialog')).toHaveCount(0)
  await page.getByRole('tab', { name: '通讯录' }).click()
  await expect(page.getByRole('tabpanel', { name: '通讯录' }).getByText('安娜')).toBeVisible()

  await openPage(page, '/pages/album/post')
  await fieldByPlaceholder(page, '想记录点什么...').fill('周末去爬山')
  let isCut = true
  // Cut only after the post page is open and filled in, and only for the file of the next page, so
  // the draft exists when the failure occurs.
  await cut(page.context(), /assets\/nearby/, () => isCut)
  await tapAndPause(topPage(page).getByRole('button', { name: '分享位置' }))
  await expect(topPage(page).getByText('页面没有打开')).toBeVisible()
  isCut = false
  await button(page, '重试').click()
  // Trying again leads to a question about reloading here. The reload discards everything in
  // memory, so the draft checked below must have been kept elsewhere.
  await page.getByRole('alertdialog').getByRole('button', { name: '刷新' }).click()
  await expect(fieldByPlaceholder(page, '想记录点什么...')).toHaveValue('周末去爬山')
  await tapAndPause(topPage(page).getByRole('button', { name: '分享位置' }))
  await expectPage(page, 'pages/map/nearby')
  await expect(topPage(page).getByText('页面没有打开')).toHaveCount(0)
})

test('the app reloads after a lost connection only when the message written meanwhile is sent', async ({ browser, request }) => {
  const [me, anna] = await createFriends(request, '林夏', '安娜')
  const page = await openApp(browser, me, chatAddress(anna))
  let isCut = true
  // The pattern ends with `/message`, so only sending fails. Longer addresses such as
  // `/message/lookup/p2p` still work.
  await page.route('**/message', route => isCut ? route.abort('connectionreset') : route.continue())
  await sendMessage(page, '明早七点出发')
  await expectHint(page, '网络未连接，消息将在恢复后发送')
  const reloaded = page.waitForEvent('load')
  // The scripts are available again before the message is sent.
  const scripts = page.waitForResponse(/assets\/index-/)
  // Imitates the event that Vite dispatches when a dynamic import fails. The error names the start
  // script that is really in use, so the app can find out by requesting it whether the scripts are
  // back.
  await page.evaluate(() => {
    const { src } = document.querySelector<HTMLScriptElement>('script[type=module]')!
    dispatchEvent(Object.assign(new Event('vite:preloadError'), { payload: new Error(`Failed to fetch dynamically imported module: ${src}`) }))
  })
  await scripts
  // For this second, the scripts can be loaded but the message still can't be sent: the state in
  // which a reload has to wait.
  await page.waitForTimeout(1000)
  isCut = false
  await reloaded
  await expect(message(page, '明早七点出发')).toBeVisible()
  await expect(message(page, '明早七点出发').getByRole('button', { name: '重新发送' })).toHaveCount(0)
  // Asks the server as the recipient: exactly one copy means that neither the retry nor the reload
  // lost or doubled the message.
  expect(await requestAs(request, anna, 'GET', `/message/lookup/p2p?id=${me.user.id}`)).toHaveLength(1)
})

test('parts of the app that weren\'t opened before are available offline', async ({ page, request }) => {
  // The page's timers must run on the controlled clock from the beginning, or moving it forward by
  // 30 seconds below wouldn't trigger them.
  await page.clock.install()
  await page.goto('/')
  await expect(page.getByText('简单 · 好用 · 随时聊')).toBeVisible()
  const parts: string[] = await (await request.get('/parts.json')).json()
  const fetched = new Set<string>()
  // Listens before the clock moves, so no early download is missed. The leading slash is dropped
  // to match the list: `/assets/a.js` becomes `assets/a.js`.
  page.on('requestfinished', one => fetched.add(new URL(one.url()).pathname.slice(1)))
  await page.clock.fastForward(30_000)
  await expect.poll(() => parts.filter(part => !fetched.has(part))).toEqual([])
  await page.context().setOffline(true)
  await openPage(page, '/pages/auth/register')
  await expect(topPage(page).getByPlaceholder('请输入昵称')).toBeVisible()
  // `decode()` rejects if the image can't be loaded, so a fulfilled promise proves that the icon
  // is available without a network.
  const icon = page.evaluate(() => Object.assign(new Image(), { src: '/static/img/emotionLocal/face00/f_static_han.svg' }).decode())
  await expect(icon).resolves.toBeUndefined()
})

test('tabs switch, and the back key on a tab moves the app to the background', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  // The chats come last because the app starts there: every click then changes the tab, and the
  // back key below is pressed on the start page.
  for (const [name, path] of [['动态', 'pages/dynamics/index'], ['直播', 'pages/live/live_list'], ['生态', 'pages/index/moments'], ['我的', 'pages/index/center'], ['聊天', 'pages/index/index']]) {
    const tab = topPage(page).getByRole('button', { name, exact: true })
    await tab.click()
    await expectPage(page, path)
    await expect(topPage(page).locator('[aria-current=page]')).toHaveText(name)
  }
  await simulatePhoneEvent(page, 'back')
  await simulatePhoneEvent(page, 'show')
  await expectPage(page, 'pages/index/index')
})

test('a permanently denied camera leads to the system settings, and the explanation closes', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await expectPage(page, 'pages/index/index')
  await simulatePhoneEvent(page, 'permission', { name: 'camera', state: 'blocked' })
  await openPage(page, '/pages/index/scan')
  const dialog = page.getByRole('alertdialog')
  await expect(dialog).toContainText('您未开启相机权限, 请去设置-权限管理开启权限')
  await dialog.getByRole('button', { name: '取消' }).click()
  await expect(dialog).toBeHidden()
  await expect(page.getByText('相机权限说明')).toBeHidden()
  // Somebody who goes back at once isn't asked on another page.
  await openPage(page, '/pages/index/scan')
  await simulatePhoneEvent(page, 'back')
  // A hidden dialog passes at once, so the test first leaves time for a late question to appear.
  await page.waitForTimeout(600)
  await expect(dialog).toBeHidden()
})

test('covered pages keep their scroll position and typed text', async ({ page }) => {
  await page.goto('/#/pages/member/agreement?type=privacy')
  await expectPage(page, 'pages/member/agreement')
  const scroller = page.locator('[data-page="pages/member/agreement"] .scroller')
  // The browser limits `scrollTop` to the height of the content. While the text is still short,
  // 700 isn't reached, so setting and reading are repeated until it is.
  await expect(async () => {
    await scroller.evaluate(box => box.scrollTop = 700)
    expect(await scroller.evaluate(box => box.scrollTop)).toBe(700)
  }).toPass()
  await openPage(page, '/pages/auth/register')
  await topPage(page).getByPlaceholder('请输入昵称').fill('林夏')
  await openPage(page, '/pages/auth/forgot_password')
  await openPage(page, '/pages/auth/kvt_login')
  // Closes the two pages above the registration form, which was covered all the while.
  for (const _ of [1, 2])
    await simulatePhoneEvent(page, 'back')
  await expect(topPage(page).getByPlaceholder('请输入昵称')).toHaveValue('林夏')
  await simulatePhoneEvent(page, 'back')
  await expectPage(page, 'pages/member/agreement')
  expect(await scroller.evaluate(box => box.scrollTop)).toBe(700)
})

test('refused requests, an expired sign-in and a lost connection each display the right message', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await expectPage(page, 'pages/index/index')
  const hint = page.getByRole('status').filter({ has: page.locator('.failure') })
  // Makes the development server answer the next sign-out as described. The request itself gets
  // through, unlike the aborted one further below.
  const fail = (fault: object) => request.post('/dev/fault', { data: { path: '/user/logout', ...fault } })
  await openPage(page, '/pages/member/setting')
  const leave = async () => {
    await topPage(page).getByText('退出登录').click()
    await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  }

  await fail({ mode: 'refuse', message: '余额不足' })
  await leave()
  await expect(hint).toHaveText('余额不足')
  // The hint has to vanish by itself, so that the next message can't be confused with it.
  await expect(hint).toBeHidden({ timeout: 3000 })
  await openPage(page, '/pages/member/data_synchronization')
  // Aborts one request in the browser, so the app gets no answer at all and must use its own words
  // instead of the server's.
  await page.route('**/account/data*', route => route.abort(), { times: 1 })
  await topPage(page).getByText('开启同步').click()
  await expect(hint).toHaveText('网络连接失败，请稍后重试')
  await simulatePhoneEvent(page, 'back')
  await fail({ mode: 'refuse', code: 401, message: '登录已过期' })
  await leave()
  await expect(page.getByText('简单 · 好用 · 随时聊')).toBeVisible()
  // An expired sign-in leads to the welcome page without an error, even though the server sent a
  // message with it.
  await expect(hint).toBeHidden()
})

test('scripts that were missing before a call cause no question during it', async ({ browser, request }) => {
  const [me, anna] = await createFriends(request, '林夏', '安娜')
  const [page, hers] = await Promise.all([openApp(browser, me), openApp(browser, anna, `/#/pages/member/user_info?uid=${me.user.id}`)])
  let isCut = true
  await page.route(/assets\/index-/, route => isCut ? route.abort('connectionreset') : route.continue())
  await page.evaluate(() => {
    const { src } = document.querySelector<HTMLScriptElement>('script[type=module]')!
    dispatchEvent(Object.assign(new Event('vite:preloadError'), { payload: new Error(`Failed to fetch dynamically imported module: ${src}`) }))
  })
  await button(hers, '语音通话').click()
  await page.getByRole('alertdialog', { name: /来电/ }).getByRole('button', { name: '接听' }).click()
  // A digit other than zero means that the call has lasted at least a second, so it is really
  // connected.
  await expect(topPage(page).getByRole('timer')).toHaveText(/[1-9]/)
  // Aborted requests have no response, so this waits for the first attempt after the scripts are
  // back.
  const scripts = page.waitForResponse(/assets\/index-/)
  isCut = false
  await scripts
  await page.waitForTimeout(1000)
  await expect(page.getByRole('alertdialog')).toHaveCount(0)
  // The wait starts before hanging up, because the postponed reload may follow the end of the call
  // at once.
  const reloaded = page.waitForEvent('load')
  await button(page, '挂断').click()
  await reloaded
})
