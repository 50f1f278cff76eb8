import type { Locator, Page } from '@playwright/test'
import type { Person } from './people'
import { expectVideoPlaying, trackDevices } from './devices'
import { button, createFriends, createPerson, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, receivedRequests, requestAs, simulatePhoneEvent, tabButton, tapAndPause, topPage } from './people'
import { expect, test } from './test'

const expectToast = (page: Page, text: string) => expect(page.locator('.toast').getByText(text)).toBeVisible()
const dialog = (page: Page) => page.getByRole('alertdialog')
const videoOf = (page: Page) => topPage(page).locator('video').first()

/** The average brightness of the green test video, from 0 to 255 */
const brightnessOf = (picture: Locator) => picture.evaluate((video: HTMLVideoElement) => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 30, height: 30 })
  const pen = canvas.getContext('2d')!
  pen.drawImage(video, 0, 0, 30, 30)
  const { data } = pen.getImageData(0, 0, 30, 30)
  return data.reduce((sum, value, at) => at % 4 === 1 ? sum + value : sum, 0) / (data.length / 4)
})

const startBroadcast = (page: Page) => topPage(page).getByRole('button', { name: '开启视频直播' }).click()
const selectMoreOption = async (page: Page, name: string) => {
  await button(page, '更多').click()
  await topPage(page).getByRole('dialog').getByRole('button', { name, exact: true }).click()
}

test('an anchor starts a broadcast, viewers find it, the anchor shares the screen and continues after a reload', async ({ browser, request }) => {
  test.setTimeout(180_000)
  const [anna, bo] = [await createPerson(request, '安娜'), await createPerson(request, '博文')]
  const [hers, his] = [await openApp(browser, anna), await openApp(browser, bo)]
  const openDevices = await trackDevices(hers)
  await openPage(hers, '/pages/live/index')
  await expectVideoPlaying(videoOf(hers))
  // The preview opens only the camera; the microphone opens when the broadcast starts.
  expect(await openDevices()).toEqual(['video'])
  await button(hers, '语音').click()
  await expect.poll(openDevices).toEqual([])
  await button(hers, '视频').click()
  await topPage(hers).getByRole('button', { name: '修改标题' }).click()
  await fieldByPlaceholder(hers, '请输入直播标题').fill('一起看海')
  await button(hers, '位置：开启位置').click()
  await expect(button(hers, '位置：杭州市')).toBeVisible()
  await button(hers, '所有人可见').click()
  await topPage(hers).getByRole('button', { name: '部分可见' }).click()
  await expectToast(hers, 'Orvane会员才可开启部分可见')
  await simulatePhoneEvent(hers, 'back')
  await devRequest(request, 'fault', { path: '/imRoomInfo/getUserImRoomInfo', mode: 'lose' })
  await startBroadcast(hers)
  await expectPage(hers, 'pages/live/live_room')
  await expect.poll(openDevices).toEqual(['audio', 'video'])

  await tabButton(his, '直播').click()
  await tapAndPause(topPage(his).getByRole('button', { name: /一起看海/ }))
  await expectPage(his, 'pages/live/live_swiper_room')
  await expectVideoPlaying(videoOf(his))
  await expect(topPage(his).getByText('1人看过')).toBeVisible()

  const before = await brightnessOf(videoOf(his))
  await selectMoreOption(hers, '美颜')
  await topPage(hers).getByRole('button', { name: '滤镜' }).click()
  const { width, height } = (await topPage(hers).locator('.van-slider').boundingBox())!
  await topPage(hers).locator('.van-slider').click({ position: { x: width - 2, y: height / 2 }, force: true })
  await expect(topPage(hers).getByRole('slider')).toHaveAttribute('aria-valuenow', '9')
  await expect.poll(async () => await brightnessOf(videoOf(his)) - before).toBeGreaterThan(6)
  await simulatePhoneEvent(hers, 'back')

  await hers.evaluate(() => navigator.mediaDevices.getDisplayMedia = async () => {
    const canvas = document.createElement('canvas')
    setInterval(() => canvas.getContext('2d')!.fillRect(0, 0, Math.random() * 300, 9), 50)
    return canvas.captureStream()
  })
  await selectMoreOption(hers, '屏幕共享')
  await expectToast(hers, '您已开启屏幕共享，可返回桌面操作')
  await expect(videoOf(his)).toHaveClass(/whole/)
  await selectMoreOption(hers, '停止屏幕共享')
  await expect(videoOf(his)).not.toHaveClass(/whole/)

  // Opening another live room ends the anchor's own broadcast, so the app asks first.
  await simulatePhoneEvent(hers, 'link', { text: `kvtim://${JSON.stringify({ t: 3, i: 20 })}` })
  await expect(dialog(hers)).toContainText('您正在直播，离开后直播将结束')
  await dialog(hers).getByRole('button', { name: '取消' }).click()

  await selectMoreOption(hers, '直播方向')
  await topPage(hers).getByRole('button', { name: '横屏模式' }).click()
  const isWide = () => videoOf(his).evaluate((video: HTMLVideoElement) => video.videoWidth > video.videoHeight)
  await expect.poll(isWide).toBe(true)

  // After a reload, no camera opens by itself. The broadcast can be continued with the same screen direction, and an
  // anchor who was muted stays muted.
  for (const option of ['静音', '取消静音']) {
    await hers.reload()
    await expect(topPage(his).getByText('主播暂时离开')).toBeVisible()
    await expect(dialog(hers)).toContainText('您正在直播，是否继续？')
    await dialog(hers).getByRole('button', { name: '继续直播' }).click()
    await expect(topPage(his).getByText('主播暂时离开')).toBeHidden()
    await selectMoreOption(hers, option)
    await expectToast(hers, `您${option}了`)
  }
  await expectVideoPlaying(videoOf(his))
  expect(await isWide()).toBe(true)

  // The response to ending the broadcast is lost, but it still ends and displays its results.
  await devRequest(request, 'fault', { path: '/imRoomInfo/leaveImRoom', mode: 'lose' })
  await button(hers, '结束直播').click()
  await dialog(hers).getByRole('button', { name: '确定' }).click()
  await expectPage(hers, 'pages/live/live_anchor_end')
  await expect(topPage(hers).getByRole('definition')).toHaveText(['0', '0', '1', '0', '0', '0'])
  await expectPage(his, 'pages/live/live_end')
  await expect(topPage(his).getByText('安娜')).toBeVisible()

  // A broadcast whose start got no response may be live. Closing or reloading the app ends it.
  await openPage(hers, '/pages/live/index')
  await expectVideoPlaying(videoOf(hers))
  await devRequest(request, 'fault', { path: '/imRoomInfo/add', mode: 'lose' })
  await startBroadcast(hers)
  const isLive = async () => (await requestAs(request, bo, 'GET', `/imRoomInfo/getImRoomIng?roomId=${anna.user.id}&version=1`)).flag
  await expect.poll(isLive).toBe(true)
  await hers.reload()
  await expect.poll(isLive).toBe(false)
})

test('leaving while a broadcast is starting cancels it and turns off the camera', async ({ browser, request }) => {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  const hers = await openApp(browser, anna)
  const openDevices = await trackDevices(hers)
  await openPage(hers, '/pages/live/index')
  await expectVideoPlaying(videoOf(hers))
  // Clicks "更换封面" by its position: `click` would scroll it into view, but users must see it without scrolling.
  const chooser = hers.waitForEvent('filechooser')
  const words = (await button(hers, '更换封面').boundingBox())!
  await hers.mouse.click(words.x + words.width / 2, words.y + words.height / 2)
  await (await chooser).setFiles({ name: 'sea.png', mimeType: 'image/png', buffer: await hers.screenshot() })
  await expect(topPage(hers).locator('.cover img')).toHaveAttribute('src', /^blob:/)
  // The camera is released while another page, such as a call, covers the preview or the scanner.
  await openPage(hers, '/pages/index/scan')
  await expect.poll(openDevices).toEqual(['video'])
  await openPage(hers, '/pages/member/setting')
  await expect.poll(openDevices).toEqual([])
  await simulatePhoneEvent(hers, 'back')
  await simulatePhoneEvent(hers, 'back')
  await expectVideoPlaying(videoOf(hers))
  await devRequest(request, 'fault', { path: '/imRoomInfo/add', mode: 'refuse', message: '系统繁忙' })
  await startBroadcast(hers)
  await expectHint(hers, '系统繁忙')
  const openAnotherPage = async () => {
    await openPage(hers, '/pages/member/setting')
    await expect.poll(openDevices).toEqual([])
    await simulatePhoneEvent(hers, 'back')
  }
  for (const [at, turnBack] of [() => simulatePhoneEvent(hers, 'back'), openAnotherPage, () => openPage(hers, '/pages/index/index')].entries()) {
    await devRequest(request, 'fault', { path: '/imRoomInfo/add', mode: 'slow', ms: 3000 })
    await startBroadcast(hers)
    await expect.poll(async () => (await receivedRequests(request, '/imRoomInfo/add')).length).toBe(at + 2)
    // Changing to a voice room now would turn off the camera of the video room.
    await expect(button(hers, '语音')).toBeDisabled()
    // A call that could be answered now would be heard by the whole room.
    await requestAs(request, bo, 'POST', '/webrtc/voice', { targetId: anna.user.id })
    await expect.poll(() => receivedRequests(request, '/webrtc/busy')).toHaveLength(at + 1)
    await turnBack()
    await expect.poll(async () => (await receivedRequests(request, '/imRoomInfo/leaveImRoom')).length, { timeout: 15_000 }).toBe(at + 1)
    await expectPage(hers, ['pages/live/index', 'pages/live/index', 'pages/index/index'][at])
  }
  // If the response to starting a broadcast is lost, it may have started all the same, so leaving cancels it.
  await openPage(hers, '/pages/live/index')
  await expectVideoPlaying(videoOf(hers))
  await devRequest(request, 'fault', { path: '/imRoomInfo/add', mode: 'lose' })
  await startBroadcast(hers)
  await expectHint(hers, '网络连接失败，请稍后重试')
  await simulatePhoneEvent(hers, 'back')
  await expect.poll(async () => (await receivedRequests(request, '/imRoomInfo/leaveImRoom')).length).toBe(4)
  expect(await openDevices()).toEqual([])
  expect(await requestAs(request, anna, 'GET', `/imRoomInfo/getImRoomIng?roomId=${anna.user.id}&version=1`)).toMatchObject({ flag: false })

  // Signing out ends a broadcast and turns off the camera, too. An earlier start, given up but slow to reach the server,
  // doesn't replace this broadcast.
  await devRequest(request, 'fault', { path: '/imRoomInfo/add', mode: 'slow', ms: 5000 })
  for (const isGivenUp of [true, false]) {
    await openPage(hers, '/pages/live/index')
    await expectVideoPlaying(videoOf(hers))
    await startBroadcast(hers)
    if (!isGivenUp)
      break
    await expect(hers.getByText('创建房间中...')).toBeVisible()
    await simulatePhoneEvent(hers, 'back')
    await simulatePhoneEvent(hers, 'back')
  }
  await expectPage(hers, 'pages/live/live_room')
  await expect.poll(async () => (await receivedRequests(request, '/imRoomInfo/add')).every(({ answered }) => answered)).toBe(true)
  await openPage(hers, '/pages/member/setting')
  await button(hers, '退出登录').click()
  await dialog(hers).getByRole('button', { name: '确定' }).click()
  await expectPage(hers, 'pages/auth/login_arr')
  expect(await openDevices()).toEqual([])
  expect(await requestAs(request, bo, 'GET', `/imRoomInfo/getImRoomIng?roomId=${anna.user.id}&version=1`)).toMatchObject({ flag: false })
})

test('a live room with a password opens with it, and its shared card displays when the broadcast has ended', async ({ browser, request }) => {
  test.setTimeout(150_000)
  const bo = await createPerson(request, '博文')
  const member: Person = await devRequest(request, 'signIn', { userId: 1, cid: 'member' })
  const [hers, his] = [await openApp(browser, member), await openApp(browser, bo)]
  await openPage(hers, '/pages/live/index')
  const choose = async () => {
    await topPage(hers).locator('.marks button').last().click()
    await tapAndPause(topPage(hers).getByRole('dialog').getByRole('button', { name: '直播密码' }))
    await expectPage(hers, 'pages/live/encryption')
  }
  await choose()
  // Leaving the password page without confirming keeps the broadcast visible to everybody.
  await simulatePhoneEvent(hers, 'back')
  await expect(topPage(hers).locator('.marks')).toContainText('所有人可见')
  await choose()
  const password = (await topPage(hers).getByRole('definition').first().textContent())!.trim()
  expect(password).toMatch(/^\d{6}$/)
  await tapAndPause(button(hers, '确认'))
  await expect(topPage(hers).locator('.marks')).toContainText('直播密码')
  // When opened again, the password page displays the same password.
  await choose()
  await expect(topPage(hers).getByRole('definition').first()).toHaveText(password)
  await tapAndPause(button(hers, '确认'))
  await startBroadcast(hers)
  await expectPage(hers, 'pages/live/live_room')

  await openPage(his, '/pages/live/live_list')
  await tapAndPause(topPage(his).getByRole('button', { name: /陈雨正在直播/ }))
  await expectPage(his, 'pages/live/password')
  await expect(topPage(his).getByRole('group', { name: '数字键盘' })).toBeVisible()
  await his.keyboard.type(password === '123456' ? '654321' : '123456')
  await button(his, '确认').click()
  await expectHint(his, '直播密码错误')
  for (let digit = 0; digit < 6; digit++)
    await his.keyboard.press('Backspace')
  await his.keyboard.type(password)
  await button(his, '确认').click()
  await expectPage(his, 'pages/live/live_room')
  await expectVideoPlaying(videoOf(his))

  // Super users can join invisibly.
  const chen = await createPerson(request, '晨曦')
  await devRequest(request, 'live', { userId: chen.user.id, isSuperUser: true })
  const third = await openApp(browser, chen)
  await simulatePhoneEvent(third, 'link', { text: `kvtim://${JSON.stringify({ t: 3, i: 1 })}` })
  await tapAndPause(button(third, '隐身进入'))
  await expectPage(third, 'pages/live/live_room')
  await expectVideoPlaying(videoOf(third))
  await expect(topPage(hers).getByRole('button', { name: '在线观众1人' })).toBeVisible()

  // When a broadcast is stopped by the platform, its results are displayed even if the anchor has another page open.
  await openPage(hers, '/pages/member/agreement?type=privacy')
  await requestAs(request, chen, 'POST', '/imRoomInfo/superUserCloseRoom', { roomId: 1 })
  await expectToast(hers, '您的直播已被结束')
  await simulatePhoneEvent(hers, 'back')
  await expectPage(hers, 'pages/live/live_anchor_end')
  await expectPage(his, 'pages/live/live_end')
  await simulatePhoneEvent(his, 'link', { text: `kvtim://${JSON.stringify({ t: 3, i: 1 })}` })
  await expectToast(his, '主播已经下播啦')
})

test('a link from a website doesn\'t open the camera without a tap', async ({ browser, request }) => {
  for (const path of ['live/index', 'index/scan']) {
    const page = await openApp(browser, await createPerson(request, '安娜'), `/#/pages/${path}`)
    await expectPage(page, `pages/${path}`)
    await expect(dialog(page)).toContainText('是否打开摄像头？')
    expect(await page.evaluate(() => [...document.querySelectorAll('video')].filter(({ srcObject }) => srcObject))).toEqual([])
    await dialog(page).getByRole('button', { name: '打开' }).click()
    await expectVideoPlaying(videoOf(page))
  }
})
