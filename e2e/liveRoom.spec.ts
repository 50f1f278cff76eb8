import type { Browser, Page } from '@playwright/test'
import type { Person } from './people'
import { expectVideoPlaying, trackDevices } from './devices'
import { createInputMethod } from './inputMethod'
import { button, createFriends, createPerson, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, receivedRequests, requestAs, simulatePhoneEvent, tapAndPause, topPage, waitForAnimations } from './people'
import { expect, test } from './test'

// These tests open up to three browsers with running cameras.
test.describe.configure({ timeout: 180_000 })

const textIn = (page: Page, text: string | RegExp) => topPage(page).getByText(text, { exact: typeof text === 'string' }).first()

/** Starts a broadcast and returns the anchor's page. */
async function startBroadcast(browser: Browser, anchor: Person, kind: '视频' | '语音' = '视频'): Promise<Page> {
  const page = await openApp(browser, anchor)
  await openPage(page, '/pages/live/index')
  // The preview starts once camera and microphone are allowed.
  await topPage(page).locator('video').waitFor()
  await button(page, kind).click()
  await topPage(page).getByRole('button', { name: /^开启(?:视频直播|聊天室)/ }).click()
  await expect(textIn(page, '0人看过 · 0钻石')).toBeVisible()
  return page
}

async function openLiveRoom(browser: Browser, viewer: Person, { user }: Person): Promise<Page> {
  const page = await openApp(browser, viewer)
  await openPage(page, `/pages/live/live_swiper_room?id=${user.id}`)
  await expect(topPage(page).getByRole('log')).toContainText('本平台提倡绿色健康直播')
  return page
}

const liveChat = (page: Page) => topPage(page).getByRole('log', { name: '聊天' })
/** The open sheet, not one that is still closing */
const sheet = (page: Page) => topPage(page).getByRole('dialog').and(page.locator(':not(.rise-leave-active)'))
const expectToast = (page: Page, text: string) => expect(page.locator('.toast').getByText(text)).toBeVisible()

async function sendChatMessage(page: Page, text: string) {
  await fieldByPlaceholder(page, '说点什么!').fill(text)
  await fieldByPlaceholder(page, '说点什么!').press('Enter')
}

async function swipe(page: Page, x: number, y: number) {
  await page.mouse.move(200, 330)
  await page.mouse.down()
  await page.mouse.move(200 + x, 330 + y, { steps: 6 })
  await page.mouse.up()
}

/** Two swipes so quick that the room between them isn't joined */
const swipeTwice = (page: Page) => topPage(page).locator('.full-pager').evaluate((pager) => {
  pager.setPointerCapture = () => {}
  const finger = (type: string, clientY: number) => pager.dispatchEvent(new PointerEvent(type, { pointerId: 1, isPrimary: true, clientX: 180, clientY, bubbles: true }))
  for (let flick = 0; flick < 2; flick++) {
    finger('pointerdown', 600)
    finger('pointermove', 500)
    finger('pointermove', 300)
    finger('pointerup', 300)
  }
})

test('viewer and anchor see each other\'s messages in order, and both learn when the broadcast ends', async ({ browser, request }) => {
  const [anna, bo] = [await createPerson(request, '安娜'), await createPerson(request, '博文')]
  const hers = await startBroadcast(browser, anna)
  const his = await openLiveRoom(browser, bo, anna)
  await expectVideoPlaying(topPage(his).locator('video').first())
  await expect(textIn(his, '1人看过')).toBeVisible()
  await expect(textIn(hers, /^1人看过/)).toBeVisible()
  await expect(liveChat(hers)).toContainText('博文 来了')

  // HTML entities in messages are displayed as their characters.
  await sendChatMessage(his, '&lt;b&gt;你好&hearts;')
  await sendChatMessage(his, '第二句')
  await expect(liveChat(hers).getByRole('button')).toHaveText([/博文：\s*第二句/, /博文：\s*<b>你好♥/])
  // Android's keyboards compose each word, and "发送" doesn't end the composition.
  await fieldByPlaceholder(hers, '说点什么!').click()
  const { compose } = await createInputMethod(hers)
  await compose('Welcome')
  await button(hers, '发送').click()
  await expect(liveChat(his)).toContainText(/主播：\s*Welcome/)
  await expect(fieldByPlaceholder(hers, '说点什么!')).toHaveValue('')
  // They also shrink the window, in which the chat must stay readable.
  const { width, height } = his.viewportSize()!
  await his.setViewportSize({ width, height: height - 336 })
  await expect.poll(async () => (await liveChat(his).boundingBox())!.height).toBeGreaterThan(120)
  await his.setViewportSize({ width, height })

  // Viewers who may not send on-screen comments are told so. The anchor may, with at most 10 characters.
  await topPage(his).getByRole('switch', { name: '弹幕' }).click()
  await expectToast(his, '只有管理员和Orvane会员才能发弹幕')
  await topPage(hers).getByRole('switch', { name: '弹幕' }).click()
  await sendChatMessage(hers, '这条弹幕比十个字要长一些')
  await expectToast(hers, '弹幕内容不能超过10个字')
  await expect(fieldByPlaceholder(hers, '说点什么!')).toHaveValue('这条弹幕比十个字要长一些')
  await sendChatMessage(hers, '晚上好')
  await expect(topPage(his).locator('.lanes')).toContainText('晚上好')

  await swipe(his, 90, 4)
  await expect(liveChat(his)).toBeHidden()
  await expect(button(his, '退出直播间')).toBeVisible()
  await swipe(his, -90, 4)
  await expect(liveChat(his)).toBeVisible()

  await simulatePhoneEvent(his, 'back')
  await expect(his.getByRole('alertdialog')).toContainText('确定退出直播间吗？')
  await his.getByRole('button', { name: '取消' }).click()
  await openPage(his, '/pages/live/live_top_up')
  await button(hers, '结束直播').click()
  await expect(hers.getByRole('alertdialog')).toContainText('有1人正在观看你的直播')
  await hers.getByRole('button', { name: '确定' }).click()
  await expectPage(hers, 'pages/live/live_anchor_end')
  // The end of the broadcast doesn't close the viewer's open sheet. The page about the end follows afterwards.
  await expectToast(his, '主播已经下播啦')
  await expectPage(his, 'pages/live/live_top_up')
  await simulatePhoneEvent(his, 'back')
  await expectPage(his, 'pages/live/live_end')
})

test('quick taps on a gift are combined into one gift, and likes are counted once', async ({ browser, request }) => {
  const anna = await createPerson(request, '安娜')
  const bo = await createPerson(request, '博文')
  await devRequest(request, 'purse', { userId: bo.user.id, diamonds: 100 })
  const hers = await startBroadcast(browser, anna, '语音')
  const his = await openLiveRoom(browser, bo, anna)
  await devRequest(request, 'fault', { path: '/imGift/list', mode: 'refuse', times: 4 })
  await his.reload()
  await button(his, '礼物').click()
  // The room, its gift sheet and each tap on "重试" send one request, so four refusals need several taps.
  await expect(sheet(his).getByRole('button', { name: '重试' })).toBeVisible()
  await expect(async () => {
    await sheet(his).getByRole('button', { name: '重试' }).click({ timeout: 500 }).catch(() => {})
    await expect(sheet(his).getByRole('button', { name: '棒棒糖，10钻' })).toBeVisible({ timeout: 1000 })
  }).toPass()
  const balance = sheet(his).getByRole('button', { name: '充值钻石' })
  await expect(balance).toHaveText('100')
  await sheet(his).getByRole('button', { name: '棒棒糖，10钻' }).click()
  await sheet(his).getByRole('button', { name: '赠送' }).evaluate((button: HTMLElement) => [1, 2, 3].forEach(() => button.click()))
  await expect(balance).toHaveText('70')
  await expect(hers.locator('.strip .count')).toHaveText('X3')
  await expect(liveChat(hers)).toContainText(/送出.*X3/)
  expect((await receivedRequests(request, '/imUserGiftInfo/userGiveGift')).map(({ body }) => body.giftNum)).toEqual([3])
  // A gift whose response was lost is paid. Sending the same gift again is a new one.
  await devRequest(request, 'fault', { path: '/imUserGiftInfo/userGiveGift', mode: 'lose' })
  for (const left of ['60', '50']) {
    await sheet(his).getByRole('button', { name: '赠送' }).click()
    await expect(balance).toHaveText(left)
  }
  await sheet(his).getByRole('button', { name: '蛋糕，99钻' }).click()
  await sheet(his).getByRole('button', { name: '赠送' }).click()
  await expectHint(his, '钻石余额不足')
  await expect(balance).toHaveText('50')
  await simulatePhoneEvent(his, 'back')

  const likes = (page: Page) => topPage(page).getByRole('button', { name: /^主播/ }).locator('small')
  for (let tap = 0; tap < 4; tap++)
    await button(his, '点赞').click()
  // A double tap beside the seats also likes the room.
  await topPage(his).locator('.grid').dblclick({ position: { x: 4, y: 4 } })
  await expect(likes(his)).toHaveText('5 本场点赞')
  await expect(likes(hers)).toHaveText('5 本场点赞')
})

test('in a voice room, a viewer gets a seat on request, is muted, removed, and invited again', async ({ browser, request }) => {
  const [anna, bo, chi] = await createFriends(request, '安娜', '博文', '池鱼')
  const hers = await startBroadcast(browser, anna, '语音')
  const [his, third] = await Promise.all([openLiveRoom(browser, bo, anna), openLiveRoom(browser, chi, anna)])
  const openDevices = await trackDevices(his)
  // Following the anchor on the profile page updates the room's follow button.
  const offer = topPage(third).getByText('关注', { exact: true })
  await expect(offer).toBeVisible()
  await openPage(third, `/pages/member/user_info?uid=${anna.user.id}`)
  await button(third, '关注').click()
  await expect(button(third, '已关注')).toBeVisible()
  await simulatePhoneEvent(third, 'back')
  await expect(offer).toBeHidden()
  const seat = (page: Page, name: string) => topPage(page).locator('.grid').getByRole('button', { name })
  await expect(seat(his, '加入连线')).toHaveCount(8)
  await seat(his, '加入连线').first().click()
  await expect(sheet(his)).toContainText('当前仅粉丝可连线，关注一下吧')
  await button(hers, '连线管理').click()
  await sheet(his).getByRole('button', { name: '关注并申请连线' }).click()
  // The application is accepted while a call rings, which the room would hear once it's answered.
  await requestAs(request, chi, 'POST', '/webrtc/voice', { targetId: bo.user.id })
  const refuse = his.getByRole('alertdialog', { name: /来电/ }).getByRole('button', { name: '拒绝' })
  await expect(refuse).toBeVisible()
  await sheet(hers).getByRole('button', { name: '接受' }).click()
  await simulatePhoneEvent(hers, 'back')
  for (const page of [hers, his, third])
    await expect(seat(page, '博文')).toBeVisible()
  for (const [message, devices] of [['您正在通话中', []], ['您取消静音了', ['audio']]] as const) {
    await seat(his, '博文').click()
    await sheet(his).getByRole('button', { name: '取消静音' }).click()
    await expectToast(his, message)
    expect(await openDevices()).toEqual(devices)
    if (await refuse.isVisible())
      await refuse.click()
  }

  await seat(hers, '博文').click()
  await sheet(hers).getByRole('button', { name: '静音', exact: true }).click()
  await expect(seat(third, '博文').getByRole('img', { name: '已静音' })).toBeVisible()
  await seat(his, '博文').click()
  await expect(sheet(his).getByRole('button')).toHaveText(['断开连接'])
  await simulatePhoneEvent(his, 'back')

  await seat(hers, '博文').click()
  await sheet(hers).getByRole('button', { name: '断开连线' }).click()
  await expect(seat(his, '加入连线')).toHaveCount(8)

  await seat(hers, '邀请连线').first().click()
  await sheet(hers).locator('.person', { hasText: '博文' }).getByRole('button', { name: '邀请' }).click()
  await expect(his.getByRole('alertdialog')).toContainText('主播邀请您连线是否接受')
  await his.getByRole('button', { name: '接受' }).click()
  await expect(seat(third, '博文')).toBeVisible()
  await expect.poll(openDevices).toEqual(['audio'])
  // Callers get a busy signal, because the room would hear the call.
  await requestAs(request, chi, 'POST', '/webrtc/voice', { targetId: bo.user.id })
  await expect.poll(() => receivedRequests(request, '/webrtc/busy')).toHaveLength(1)
  await seat(his, '博文').click()
  await sheet(his).getByRole('button', { name: '断开连接' }).click()
  await expect(seat(his, '加入连线')).toHaveCount(8)
  await expect.poll(openDevices).toEqual([])
})

test('a manager can moderate a live room until the anchor removes the role', async ({ browser, request }) => {
  const [anna, bo, chi] = await createFriends(request, '安娜', '博文', '池鱼')
  const hers = await startBroadcast(browser, anna, '语音')
  const [his, third] = await Promise.all([openLiveRoom(browser, bo, anna), openLiveRoom(browser, chi, anna)])
  const manage = async (page: Page, name: string, deed: string) => {
    await topPage(page).getByRole('button', { name: /^在线观众/ }).click()
    await sheet(page).getByRole('button', { name }).click()
    await sheet(page).getByRole('button', { name: '管理', exact: true }).click()
    await sheet(page).getByRole('button', { name: deed }).click()
    await expect(sheet(page)).toBeHidden()
  }
  await manage(hers, '博文', '设为管理员')
  await expect(button(his, '连线管理')).toBeVisible()

  await manage(his, '池鱼', '禁言')
  await sendChatMessage(third, '我还能说话吗')
  await expect(fieldByPlaceholder(third, '说点什么!')).toHaveValue('我还能说话吗')
  await manage(his, '池鱼', '拉黑')
  await expectPage(third, 'pages/live/live_list')

  await button(hers, '更多').click()
  await sheet(hers).getByRole('button', { name: '管理员' }).click()
  await expect(sheet(hers)).toContainText('管理员（1/10）')
  await sheet(hers).getByRole('button', { name: '移除博文' }).click()
  await expect(sheet(hers)).toContainText('管理员（0/10）')
  await expect(button(his, '连线管理')).toBeHidden()
})

test('swiping joins only the room where it stops; the room continues in the mini player and can be opened again', async ({ browser, request }) => {
  const [lin, anna] = await createFriends(request, '林夏', '安娜')
  const page = await openApp(browser, lin)
  await openPage(page, '/pages/live/live_swiper_room?id=20&type=0&index=1')
  const anchor = () => topPage(page).getByRole('button', { name: /^主播./ })
  await expect(anchor()).toBeVisible()
  const first = await anchor().getAttribute('aria-label')
  await expectVideoPlaying(topPage(page).locator('video').first())

  // Swipes on the chat scroll the chat, not the rooms.
  const { x, y } = (await liveChat(page).boundingBox())!
  await page.mouse.move(x + 50, y + 60)
  await page.mouse.down()
  await page.mouse.move(x + 50, y - 200, { steps: 5 })
  await page.mouse.up()
  await waitForAnimations(page)
  await expect(anchor()).toHaveAttribute('aria-label', first!)

  const entered = async () => (await receivedRequests(request, '/imRoomInfo/getUserImRoomInfo')).length
  const before = await entered()
  await swipeTwice(page)
  await expect(anchor()).toBeVisible()
  await expect(anchor()).not.toHaveAttribute('aria-label', first!)
  expect(await entered()).toBe(before + 1)
  const second = await anchor().getAttribute('aria-label')

  await openPage(page, '/pages/member/about')
  const small = page.getByRole('region', { name: '直播小窗' })
  await expect(small).toBeVisible()
  await tapAndPause(small.getByRole('button', { name: /^回到/ }))
  await expectPage(page, 'pages/live/live_swiper_room')
  await expect(anchor()).toHaveAttribute('aria-label', second!)
  await expect(small).toBeHidden()

  // The small window can be dragged, and returns to its place after a keyboard has shrunk the window.
  await openPage(page, '/pages/member/about')
  await waitForAnimations(page)
  const { width, height } = page.viewportSize()!
  const start = (await small.boundingBox())!
  await page.mouse.move(start.x + 20, start.y + 60)
  await page.mouse.down()
  await page.mouse.move(start.x - 80, 100, { steps: 20 })
  await page.mouse.up()
  const place = (await small.boundingBox())!
  expect([place.x, place.y]).toEqual([start.x - 100, 40])
  await page.setViewportSize({ width, height: height - 336 })
  await expect.poll(async () => Math.round((await small.boundingBox())!.y)).toBe(0)
  await page.setViewportSize({ width, height })
  await expect.poll(() => small.boundingBox()).toEqual(place)
  await small.getByRole('button', { name: '关闭直播小窗' }).click()
  await expect(small).toBeHidden()
  await simulatePhoneEvent(page, 'back')
  await expect(topPage(page)).not.toHaveAttribute('data-page', 'pages/live/live_swiper_room')

  // A room that is missing from the list can still be left if loading its details a second time fails.
  await devRequest(request, 'fault', { path: '/imRoomInfo/list', mode: 'slow', ms: 4000 })
  const read = await entered()
  await openPage(page, '/pages/live/live_swiper_room?id=20&type=2')
  await expect(anchor()).toBeVisible()
  await devRequest(request, 'fault', { path: '/imRoomInfo/getUserImRoomInfo', mode: 'refuse', message: '系统繁忙' })
  await expect.poll(entered).toBe(read + 2)
  await expectHint(page, '系统繁忙')
  await waitForAnimations(page)
  await expect(button(page, '退出直播间')).toBeVisible()

  // Leaving a room that was opened during a call returns to the call.
  await openPage(page, `/pages/member/user_info?uid=${anna.user.id}`)
  await button(page, '语音通话').click()
  await expectPage(page, 'pages/rtc/index')
  await openPage(page, '/pages/live/live_swiper_room?id=20')
  await button(page, '退出直播间').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expectPage(page, 'pages/rtc/index')
})
