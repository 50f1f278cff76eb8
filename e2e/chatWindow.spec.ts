import type { APIRequestContext, Browser, Page } from '@playwright/test'
import { chatAddress, chatWindow, groupChatAddress, message, messageField, sendButton, sendMessage, typeMessage } from './chats'
import { trackDevices } from './devices'
import { createFriends, createPerson, devRequest, expectHint, expectPage, openApp, receivedRequests, requestAs, simulatePhoneEvent } from './people'
import { expect, test } from './test'

const failMessages = (request: APIRequestContext, data: object) => request.post('/dev/fault', { data: { path: '/message', ...data } })

async function openTwoFriends(request: APIRequestContext, browser: Browser) {
  const [me, other] = await createFriends(request, '陈雨', '林晓峰')
  const [mine, theirs] = await Promise.all([openApp(browser, me, chatAddress(other)), openApp(browser, other, chatAddress(me))])
  return { me, other, mine, theirs }
}

/** From now on, the test controls the page's clock, including timeouts. */
async function takeOverClock(page: Page) {
  await page.clock.install()
  await page.evaluate(() => AbortSignal.timeout = (ms) => {
    const end = new AbortController()
    setTimeout(() => end.abort(), ms)
    return end.signal
  })
}

test('a message appears at once, arrives with the sender\'s avatar and is marked as read', async ({ browser, request }) => {
  const { mine, theirs } = await openTwoFriends(request, browser)
  await expect(messageField(theirs)).toBeVisible()
  await typeMessage(mine, '明天见')
  for (const name of ['表情', '{微笑}', '键盘'])
    await mine.getByRole('button', { name, exact: true }).tap()
  await mine.keyboard.type('!')
  await sendButton(mine).dblclick()

  await expect(message(theirs, /明天见.*!/).getByAltText('{微笑}')).toBeVisible()
  await expect(message(mine, '明天见').getByRole('img', { name: '已读' })).toBeVisible()
  await expect(message(mine, '明天见')).toHaveCount(1)
  await expect(message(theirs, '明天见')).toHaveCount(1)
  await expect(mine.getByRole('button', { name: '语音通话' })).toBeHidden()

  await sendMessage(mine, ' \n ')
  await expect(mine.getByText('请不要提交空内容')).toBeVisible()
  await expect(messageField(mine)).toHaveText('')

  await sendMessage(theirs, '<img src=x onerror=alert(1)> a&b &nbsp; 看https://example.com/a?b=1。好')
  const odd = message(mine, '<img src=x onerror=alert(1)> a&b &nbsp; 看https://example.com/a?b=1。好')
  await expect(odd.getByRole('link')).toHaveText('https://example.com/a?b=1')

  // Messages aren't read while the app is in the background.
  await simulatePhoneEvent(theirs, 'hide')
  await sendMessage(mine, '还在吗')
  await expect(message(theirs, '还在吗')).toHaveCount(1)
  await expect(message(mine, '还在吗').getByRole('img', { name: '已读' })).toHaveCount(0)
  await simulatePhoneEvent(theirs, 'show')
  await expect(message(mine, '还在吗').getByRole('img', { name: '已读' })).toBeVisible()
})

test('a failed message is marked, kept, and sent once on retry', async ({ browser, request }) => {
  const { me, other, mine, theirs } = await openTwoFriends(request, browser)
  await sendMessage(mine, '在吗')
  await expect(message(mine, '在吗').getByRole('img', { name: '已读' })).toBeVisible()
  const again = (text: string) => message(mine, text).getByRole('button', { name: '重新发送' })

  await failMessages(request, { mode: 'refuse', message: '服务器繁忙' })
  await sendMessage(mine, '被拒绝的')
  await expect(again('被拒绝的')).toBeVisible()
  await expect(message(mine, '开启了朋友验证')).toHaveCount(0)
  await again('被拒绝的').click()
  await expect(message(mine, '被拒绝的').getByRole('img', { name: '已读' })).toBeVisible()

  // The server handles the message only after the app has stopped waiting.
  await failMessages(request, { mode: 'slow', ms: 3000 })
  await takeOverClock(mine)
  const asked = mine.waitForRequest('**/message')
  await sendMessage(mine, '没有回音的')
  await sendMessage(mine, '后写的')
  await asked
  await mine.clock.fastForward(15_000)
  await expect(message(mine, '后写的').getByRole('img', { name: '已读' })).toBeVisible()
  await expect(theirs.getByRole('article').filter({ hasText: /没有回音的|后写的/ })).toContainText(['没有回音的', '后写的'])
  await expect.poll(async () => (await receivedRequests(request, '/message')).every(({ answered }) => answered)).toBe(true)
  await expect(message(theirs, '没有回音的')).toHaveCount(1)

  await requestAs(request, other, 'DELETE', `/friend/blacklist/${me.user.id}`)
  await sendMessage(mine, '你好')
  await expect(message(mine, '你好')).toContainText('消息已发出，但被对方拒收了。')
  await expect(mine.getByText('您已被对方拉黑')).toBeHidden()
  await again('你好').click()
  await expect(mine.getByText('您已被对方拉黑')).toBeVisible()
})

test('a message written offline is retried for a minute, and then marked as failed in the chat list', async ({ browser, request }) => {
  const { mine, theirs } = await openTwoFriends(request, browser)
  await expect(messageField(theirs)).toBeVisible()
  await mine.context().setOffline(true)
  const failedTry = () => mine.waitForEvent('requestfailed', one => one.url().includes('/message'))
  const first = failedTry()
  await sendMessage(mine, '地铁里写的')
  await first
  await failedTry()
  await expect(message(mine, '地铁里写的').getByRole('button', { name: '重新发送' })).toHaveCount(0)
  await mine.context().setOffline(false)
  await expect(message(theirs, '地铁里写的')).toBeVisible()

  await mine.context().setOffline(true)
  await mine.clock.install()
  // Waits for the first attempt to send: the minute of retries starts only after the message has been displayed.
  const tried = failedTry()
  await sendMessage(mine, '隧道里写的')
  await tried
  await mine.clock.runFor(70_000)
  await expect(message(mine, '隧道里写的').getByRole('button', { name: '重新发送' })).toBeVisible()
  await mine.getByRole('button', { name: '返回' }).click()
  const listed = mine.getByRole('tabpanel', { name: '消息' }).getByRole('listitem').filter({ hasText: '隧道里写的' })
  await expect(listed.getByRole('img', { name: '没有发出' })).toBeVisible()

  await mine.context().setOffline(false)
  await listed.getByRole('button').click()
  await message(mine, '隧道里写的').getByRole('button', { name: '重新发送' }).click()
  await expect(message(theirs, '隧道里写的')).toHaveCount(1)
})

test('loading older messages doesn\'t move the visible ones', async ({ browser, request }) => {
  const [me, other] = await createFriends(request, '陈雨', '林晓峰')
  await requestAs(request, me, 'POST', '/friend/alias', { uid: other.user.id, alias: '老林' })
  await devRequest(request, 'fill', { userId: me.user.id, chats: 1, messages: 31 })
  const page = await openApp(browser, me)
  const inList = page.locator('[data-page="pages/index/index"] li').filter({ has: page.locator('time') }).getByRole('button')
  await expect(inList).toContainText('[31条]')
  await inList.click()

  const rows = chatWindow(page).getByRole('article')
  const log = page.getByRole('log')
  await expect(rows).toHaveCount(30)
  await expect(rows.first().locator('time')).toHaveCount(0)
  const line = await rows.nth(8).getAttribute('data-row')
  const place = () => chatWindow(page).locator(`[data-row="${line}"]`).evaluate(row => Math.round(row.getBoundingClientRect().top))

  // Neither older messages that load at the top nor a new one at the bottom move the visible ones.
  await log.evaluate(box => box.scrollTo(0, 500 - box.scrollHeight + box.clientHeight))
  const before = await place()
  await expect(rows).toHaveCount(31)
  await expect(rows.first().locator('time')).toHaveCount(1)
  expect(await place()).toBe(before)
  await requestAs(request, other, 'POST', '/message', { uid: me.user.id, content: '刚写的', format: 0 })
  await expect(page.getByRole('button', { name: '1条新消息' })).toBeVisible()
  expect(await place()).toBe(before)

  // The draft and the scroll position are kept while another page is open.
  await typeMessage(page, '写到一半')
  await page.getByRole('button', { name: '聊天信息' }).click()
  await expect(page).toHaveURL(/user_info/)
  await page.goBack()
  await expect(messageField(page)).toHaveText('写到一半')
  expect(await place()).toBe(before)
  await page.getByRole('button', { name: '1条新消息' }).click()
  await expect(message(page, '刚写的')).toBeInViewport()

  // Only the user can see their own remarks for people.
  await expect(chatWindow(page).getByRole('heading', { name: '老林' })).toBeVisible()
  await sendButton(page).click()
  await expect(message(page, '写到一半')).toBeVisible()
  await expect.poll(async () => (await receivedRequests(request, '/message')).find(({ body }) => body?.content === '写到一半')?.body.title).toContain('林晓峰')
  await typeMessage(page, '又写到一半')

  await page.goBack()
  await inList.click()
  await expect(messageField(page)).toHaveText('又写到一半')
})

test('a chat opened at an old message can scroll back to the newest one', async ({ browser, request }) => {
  const [me, other] = await createFriends(request, '陈雨', '林晓峰')
  await devRequest(request, 'fill', { userId: me.user.id, chats: 1, messages: 100 })
  const page = await openApp(browser, me, chatAddress(other))
  const rows = chatWindow(page).getByRole('article')
  await expect(rows).toHaveCount(30)
  const newest = Number(await rows.last().getAttribute('data-row'))

  // Opens the chat 35 messages before the newest one, so that not all newer messages are loaded at once.
  await simulatePhoneEvent(page, 'open', { url: `${chatAddress(other).slice(2)}&showId=${newest - 35}` })
  await expect(chatWindow(page).locator(`[data-row="${newest - 35}"]`)).toBeInViewport({ ratio: 1 })
  await chatWindow(page).getByRole('button', { name: '最新消息' }).click()
  await expect(chatWindow(page).locator(`[data-row="${newest}"]`)).toBeInViewport({ ratio: 1 })
})

test('group members can be mentioned and muted, and get a fraud warning', async ({ browser, request }) => {
  const [anna, bo] = [await createPerson(request, '安娜'), await createPerson(request, '博文')]
  const me = await createPerson(request, '陈雨', [anna.user.id, bo.user.id])
  await requestAs(request, me, 'POST', '/friend/alias', { uid: bo.user.id, alias: '老博' })
  const group = await requestAs(request, me, 'POST', '/group', { name: '周末', idList: [anna.user.id, bo.user.id] })
  const [mine, annas, bos] = await Promise.all([openApp(browser, me, groupChatAddress(group)), openApp(browser, anna), openApp(browser, bo)])
  const mentioned = (page: Page) => page.locator('[data-page="pages/index/index"] li').filter({ hasText: '周末' }).getByText('[有人@你]')

  const picker = mine.getByRole('dialog', { name: '选择提醒的人' })
  await typeMessage(mine, '早八点{开心}')
  await mine.keyboard.type('@')
  await expect(picker).toBeVisible()
  await simulatePhoneEvent(mine, 'back')
  await expect(picker).toBeHidden()
  // Writing before the "@" doesn't open the picker again.
  await messageField(mine).focus()
  await mine.keyboard.press('Home')
  await mine.keyboard.insertText('明')
  await mine.keyboard.press('End')
  await mine.keyboard.press('Backspace')
  await mine.keyboard.type('@')
  await picker.getByRole('button', { name: '多选' }).click()
  await picker.getByPlaceholder('搜索').fill('老博')
  await picker.getByRole('checkbox', { name: '老博' }).click()
  await picker.getByPlaceholder('搜索').fill('')
  await picker.getByRole('checkbox', { name: '安娜' }).click()
  await picker.getByRole('button', { name: '完成(2)' }).click()
  await expect(messageField(mine)).toBeFocused()
  await mine.keyboard.insertText('别迟到')
  await expect(messageField(mine)).toHaveText(/^明早八点\{开心\}@博文\s+@安娜\s+别迟到$/)
  await sendButton(mine).click()
  await expect(mentioned(annas)).toBeVisible()
  await expect(mentioned(bos)).toBeVisible()

  // A message from a person with the same id as the group doesn't belong to the group.
  await devRequest(request, 'packet', { userId: me.user.id, packet: { id: 77, action: '0', sender: String(group), receiver: String(me.user.id), content: '私下说', format: 0 } })
  await requestAs(request, anna, 'POST', '/message/group', { groupId: group, content: '先转账给我，电话13800138000', format: 0, title: JSON.stringify({ name: '安娜' }) })
  await expect(message(mine, '先转账给我')).toContainText('请注意核实身份')
  await expect(message(mine, '私下说')).toHaveCount(0)
  await message(mine, '先转账给我').getByRole('link', { name: '13800138000' }).click()
  await expect(mine.getByRole('dialog').getByRole('button')).toHaveText(['呼叫', '复制号码', '取消'])
  await mine.getByRole('button', { name: '取消' }).click()

  await requestAs(request, me, 'POST', `/group/block/${group}`)
  await mentioned(annas).click()
  await expect(annas.getByText('全员禁言')).toBeVisible()
  await expect(messageField(annas)).toBeHidden()
  await sendMessage(mine, '我是群主')
  await expect(message(annas, '我是群主')).toBeVisible()
  await requestAs(request, me, 'DELETE', `/group/block/${group}`)
  await expect(messageField(annas)).toBeVisible()

  // Going back from a chat that was opened by its address leads to the start page.
  await mine.goBack()
  await expectPage(mine, 'pages/index/index')
})

test('a voice message is recorded, recalled, played, and refused if it is too short', async ({ browser, request }) => {
  const { me, other, mine, theirs } = await openTwoFriends(request, browser)
  await expect(messageField(theirs)).toBeVisible()
  await mine.getByRole('button', { name: '语音', exact: true }).click()
  const { x, y } = (await mine.getByRole('button', { name: '按住 说话' }).boundingBox())!

  async function hold(ms: number, up = 0) {
    await mine.mouse.move(x + 40, y + 10)
    await mine.mouse.down()
    await mine.waitForTimeout(ms)
    await mine.mouse.move(x + 40, y + 10 - up)
    await mine.mouse.up()
  }

  // The finger is lifted while the microphone is still opening.
  const openDevices = await trackDevices(mine)
  await mine.evaluate(() => {
    const devices = navigator.mediaDevices
    const open = devices.getUserMedia.bind(devices)
    devices.getUserMedia = async wish => new Promise(resolve => setTimeout(() => resolve(open(wish)), 500))
  })
  await hold(1050)
  await mine.waitForTimeout(1500)
  expect(await openDevices()).toEqual([])
  await expect(mine.getByText('录音时间过短，请重新录制')).toBeVisible()
  await hold(2500, 120)
  await expect(mine.getByRole('status', { name: '正在录音' })).toBeHidden()
  // A voice message that is waiting for a connection can already be played.
  await mine.context().setOffline(true)
  await hold(3500)
  await mine.getByRole('button', { name: /语音 \d 秒，播放/ }).click()
  await expect(mine.getByRole('button', { name: /语音 \d 秒，暂停/ })).toBeVisible()
  // A missing connection is reported once, not at every retry.
  const retry = () => mine.waitForEvent('requestfailed', one => one.url().includes('/file/upload'))
  await retry()
  await retry()
  await expectHint(mine, '网络未连接，消息将在恢复后发送')
  await mine.context().setOffline(false)
  const voice = theirs.getByRole('button', { name: /语音 \d 秒，播放/ })
  await voice.click()
  await expect(theirs.getByRole('button', { name: /语音 \d 秒，暂停/ })).toBeVisible()
  await expect(voice).toBeVisible()
  await expect(mine.getByRole('button', { name: /语音 \d 秒/ })).toHaveCount(1)
  // An incoming call stops the playback.
  await voice.click()
  await expect(theirs.getByRole('button', { name: /语音 \d 秒，暂停/ })).toBeVisible()
  await requestAs(request, me, 'POST', '/webrtc/voice', { targetId: other.user.id })
  await expect(theirs.getByRole('alertdialog', { name: /来电/ })).toBeVisible()
  expect(await theirs.getByRole('button', { name: /语音 \d 秒，暂停/ }).count()).toBe(0)
})

test('messages of only spaces and line breaks aren\'t sent, and a draft survives a crash', async ({ browser, request }) => {
  const [me, other] = await createFriends(request, '陈雨', '林晓峰')
  const mine = await openApp(browser, me, chatAddress(other))
  await devRequest(request, 'packet', { userId: me.user.id, packet: { id: 99, action: '0', sender: String(other.user.id), receiver: String(me.user.id), format: 0, content: `开头${'\n'.repeat(450_000)}结尾` } })
  await devRequest(request, 'packet', { userId: me.user.id, packet: { id: 100, action: '0', sender: String(other.user.id), receiver: String(me.user.id), format: 0, content: `${' '.repeat(200_000)}.` } })
  for (const [format, id] of [[4, 101], [999, 102]])
    await devRequest(request, 'packet', { userId: me.user.id, packet: { id, action: '0', sender: String(other.user.id), receiver: String(me.user.id), format, content: '{"file":{"a":1}}' } })
  await expect(message(mine, '[文件]')).toBeVisible()
  await expect(message(mine, '[暂不支持的消息]')).toBeVisible()
  await message(mine, '开头').getByRole('button', { name: '全文' }).click()
  await expect(mine.getByRole('dialog', { name: '消息全文' })).toContainText('开头')
  await mine.getByRole('dialog', { name: '消息全文' }).click({ position: { x: 10, y: 10 } })
  await typeMessage(mine, '草稿')
  await mine.waitForFunction(() => JSON.stringify(localStorage).includes('草稿'))
  await mine.reload()
  await expect(messageField(mine)).toContainText('草稿')

  // The back key closes the tools; the arrow closes the chat.
  await messageField(mine).fill('')
  const tools = mine.getByRole('button', { name: '更多', exact: true })
  await tools.click()
  await simulatePhoneEvent(mine, 'back')
  await expect(tools).toHaveAttribute('aria-expanded', 'false')
  await tools.click()
  await expect(tools).toHaveAttribute('aria-expanded', 'true')
  await mine.getByRole('button', { name: '返回' }).click()
  await expect(mine.getByRole('tabpanel', { name: '消息' }).getByRole('listitem')).toHaveCount(1)
})

test('text being sent when the app closes is restored either as a message or as a draft, never both', async ({ browser, request }) => {
  const [me, other] = await createFriends(request, '陈雨', '林晓峰')
  const mine = await openApp(browser, me, chatAddress(other))
  await sendMessage(mine, '已经存好的')
  await expect(message(mine, '已经存好的')).toBeVisible()
  const uuid = await mine.waitForFunction(() => !Object.keys(localStorage).some(key => key.endsWith('_LEAVING') && localStorage[key] !== '{}')).then(async () =>
    (await requestAs(request, me, 'GET', `/message/lookup/p2p?id=${other.user.id}`))[0].uuid)
  // Recreates the storage of an app that closed while saving two messages: the first is stored but not yet marked as
  // stored, the second isn't stored.
  await mine.evaluate(([user, peer, uuid]) => {
    const chat = `chat ${peer}`
    localStorage[`${user}_LEAVING`] = JSON.stringify({ [uuid]: { chat, text: '已经存好的' }, lost: { chat, text: '没来得及的' } })
  }, [me.user.id, other.user.id, uuid] as const)
  await mine.reload()
  await expect(messageField(mine)).toHaveText('没来得及的')
  await expect(message(mine, '已经存好的')).toHaveCount(1)
  await mine.reload()
  await expect(messageField(mine)).toHaveText('没来得及的')
})
