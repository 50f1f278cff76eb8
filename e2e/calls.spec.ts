import type { APIRequestContext, Browser, CDPSession, Page } from '@playwright/test'
import type { Person } from './people'
import { Buffer } from 'node:buffer'
import { chatAddress, message, sendPictureThroughServer } from './chats'
import { expectVideoPlaying, trackDevices } from './devices'
import { button, createFriends, createPerson, devRequest, expectPage, openApp, openPage, receivedRequests, requestAs, simulatePhoneEvent, topPage } from './people'
import { expect, test } from './test'

const incomingCall = (page: Page) => page.getByRole('alertdialog', { name: /来电/ })
const callTimer = (page: Page) => topPage(page).getByRole('timer')
const expectStatus = (page: Page, text: string | RegExp) => expect(page.getByRole('status').getByText(text, { exact: true }).first()).toBeVisible()

async function callFromProfile(page: Page, { user }: Person, kind: '语音通话' | '视频通话' = '语音通话') {
  await openPage(page, `/pages/member/user_info?uid=${user.id}`)
  await button(page, kind).click()
}

async function openTwoFriends(request: APIRequestContext, browser: Browser) {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  const [hers, his] = await Promise.all([openApp(browser, anna), openApp(browser, bo, '/#/pages/member/setting')])
  return { anna, bo, hers, his }
}

async function startCall(page: Page, other: Page, person: Person, kind?: '语音通话' | '视频通话') {
  await callFromProfile(page, person, kind)
  await incomingCall(other).getByRole('button', { name: '接听' }).click()
  await Promise.all([page, other].map(one => expect(callTimer(one)).toHaveText(/[1-9]/)))
}

/** Waits until the given number of other people can be heard. The fake microphones beep once a second. */
function waitForVoices(page: Page, voices = 1): Promise<unknown> {
  return page.waitForFunction(async (voices) => {
    const sounds = [...document.querySelectorAll('audio')].filter(({ srcObject, muted, paused }) => srcObject && !muted && !paused)
    if (sounds.length !== voices)
      return false
    const context = new AudioContext()
    const samples = new Float32Array(4096)
    const loud = await Promise.all(sounds.map(async ({ srcObject }) => {
      const meter = context.createAnalyser()
      meter.fftSize = samples.length
      context.createMediaStreamSource(srcObject as MediaStream).connect(meter)
      for (let left = 40; left; left--) {
        meter.getFloatTimeDomainData(samples)
        if (samples.some(sample => sample > 0.02))
          return true
        await new Promise(resolve => setTimeout(resolve, 50))
      }
      return false
    }))
    await context.close()
    return loud.every(Boolean)
  }, voices)
}

test('two people talk until one hangs up, and both chats show the duration', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await openTwoFriends(request, browser)
  const devices = await Promise.all([hers, his].map(trackDevices))
  await callFromProfile(hers, bo)
  await expect(topPage(hers).getByText('正在等待对方接受邀请')).toBeVisible()
  await expect(incomingCall(his)).toContainText('安娜邀请您进行语音通话...')
  await expectPage(his, 'pages/member/setting')
  // No audio is transmitted before the call is answered.
  expect(await receivedRequests(request, '/webrtc/transmit')).toEqual([])
  await incomingCall(his).getByRole('button', { name: /安娜/ }).click()
  await expect(topPage(his).getByText('对方邀请您进行语音通话')).toBeVisible()
  await hers.clock.install()
  await his.clock.install()
  await button(his, '接听').click()
  await expect(callTimer(hers)).toHaveText(/[1-9]/)
  await expect(callTimer(his)).toHaveText(/[1-9]/)
  await Promise.all([waitForVoices(hers), waitForVoices(his)])
  await Promise.all([hers.clock.fastForward(60_000), his.clock.fastForward(60_000)])
  await expect(callTimer(hers)).toHaveText(/00:01:\d\d/)
  await button(hers, '挂断').click()

  await expectPage(hers, 'pages/member/user_info')
  await expectPage(his, 'pages/member/setting')
  expect(await Promise.all(devices.map(open => open()))).toEqual([[], []])
  await openPage(hers, chatAddress(bo).slice(2))
  await openPage(his, chatAddress(anna).slice(2))
  await expect(message(hers, /通话时长: 00:01:\d\d/)).toBeVisible()
  await expect(message(his, /通话时长: 00:01:\d\d/)).toBeVisible()
  expect(await message(his, /通话时长/).textContent()).toContain((await message(hers, /通话时长/).textContent())!.match(/\d\d:\d\d:\d\d/)![0])

  // Tapping a call record must not start a call.
  await expect(message(his, /通话时长/).locator('[data-bubble]').getByRole('button')).toHaveCount(0)
})

test('a call is refused, cancelled, missed or meets a busy user, and the next call works each time', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await openTwoFriends(request, browser)
  // The incoming call is displayed above an open dialog.
  await button(his, '退出登录').click()
  await callFromProfile(hers, bo)
  await incomingCall(his).getByRole('button', { name: '拒绝' }).click()
  await his.getByRole('button', { name: '取消' }).click()
  await expectStatus(hers, '对方已拒绝')
  await simulatePhoneEvent(his, 'hide')
  await callFromProfile(hers, bo)
  await expect(incomingCall(his)).toBeVisible()
  await simulatePhoneEvent(his, 'show')
  await simulatePhoneEvent(his, 'notice', { payload: { type: '900', id: anna.user.id } })
  await expect(incomingCall(his)).toBeVisible()
  await his.waitForTimeout(2000)
  await expectPage(his, 'pages/member/setting')
  await simulatePhoneEvent(hers, 'back')
  await expect(incomingCall(his)).toBeHidden()

  await hers.clock.install()
  await callFromProfile(hers, bo, '视频通话')
  await expect(incomingCall(his)).toContainText('视频通话')
  await hers.clock.fastForward(61_000)
  await expect(incomingCall(his)).toBeHidden()
  await expectPage(hers, 'pages/member/user_info')

  const carl = await createPerson(request, '卡尔', [bo.user.id])
  const third = await openApp(browser, carl)
  await startCall(his, hers, anna)
  await callFromProfile(third, bo)
  await expectStatus(third, '对方正忙')
  await expect(incomingCall(his)).toBeHidden()
  await waitForVoices(hers)
  await button(his, '挂断').click()

  await openPage(hers, chatAddress(bo).slice(2))
  await openPage(his, chatAddress(anna).slice(2))
  await expect(topPage(hers).getByRole('article')).toHaveText([/对方已拒绝/, /已取消/, /已取消/, /通话时长/])
  await expect(topPage(his).getByRole('article')).toHaveText([/已拒绝/, /对方已取消/, /对方已取消/, /通话时长/])
})

test('an answered call covers a question and a picture, which then wait on their own pages', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await openTwoFriends(request, browser)
  await simulatePhoneEvent(his, 'permission', { name: 'camera', state: 'blocked' })
  await openPage(his, '/pages/index/scan')
  const question = his.getByRole('alertdialog', { name: '权限申请' })
  await expect(question).toBeVisible()
  await startCall(hers, his, bo)
  await button(his, '麦克风').click()
  await button(his, '挂断').click()
  await question.getByRole('button', { name: '取消' }).click()
  await expectPage(his, 'pages/member/setting')

  await sendPictureThroughServer(request, anna, bo, 'dot.png', Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64'))
  await openPage(his, chatAddress(anna).slice(2))
  await button(his, '查看图片').click()
  const closePicture = his.getByRole('button', { name: '关闭', exact: true })
  await expect(closePicture).toBeVisible()
  await startCall(hers, his, bo)
  await button(his, '挂断').click()
  await closePicture.click()
  await expect(closePicture).toBeHidden()
})

test('a cancelled call leaves one record, even if the called app restarts', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await openTwoFriends(request, browser)
  const call = async () => {
    await callFromProfile(hers, bo)
    await expect(incomingCall(his)).toBeVisible()
  }
  const reads = async (...lines: RegExp[]) => {
    await his.goto('about:blank')
    await his.goto(chatAddress(anna))
    await expect(topPage(his).getByRole('article')).toHaveText(lines)
  }
  await call()
  await button(hers, '取消').click()
  await expect(incomingCall(his)).toBeHidden()
  await reads(/对方已取消/)
  await call()
  await his.reload()
  await expect(incomingCall(his)).toBeVisible()
  await button(hers, '取消').click()
  await expect(incomingCall(his)).toBeHidden()
  await reads(/对方已取消/, /对方已取消/)
  await call()
  await his.goto('about:blank')
  await button(hers, '取消').click()
  await expectPage(hers, 'pages/member/user_info')
  await reads(/对方已取消/, /对方已取消/, /未接电话/)
  // After another start, packets that the server still holds must not add a second record.
  await reads(/对方已取消/, /对方已取消/, /未接电话/)
})

test('a call packet whose response is lost is sent again and doesn\'t affect the next call', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await openTwoFriends(request, browser)
  for (const path of ['/webrtc/voice', '/webrtc/accept']) {
    await devRequest(request, 'fault', { path, mode: 'lose' })
    await startCall(hers, his, bo)
    await button(hers, '挂断').click()
    await expectPage(his, 'pages/member/setting')
  }
  await devRequest(request, 'fault', { path: '/webrtc/cancel', mode: 'lose' })
  for (let times = 2; times; times--) {
    await callFromProfile(hers, bo)
    await expect(incomingCall(his)).toBeVisible()
    await button(hers, '取消').click()
    await expect(incomingCall(his)).toBeHidden()
  }
  // Anna hangs up without a network, and Bo calls back before her app has reported it.
  await startCall(hers, his, bo)
  await hers.context().setOffline(true)
  await button(hers, '挂断').click()
  await expectPage(his, 'pages/member/setting')
  await callFromProfile(his, anna)
  await expect(topPage(his).getByText('正在等待对方接受邀请')).toBeVisible()
  await hers.context().setOffline(false)
  await incomingCall(hers).getByRole('button', { name: '接听' }).click()
  await expect(callTimer(his)).toHaveText(/[1-9]/)
})

test('all devices ring, one answers, and a device that was offline displays the missed call', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await openTwoFriends(request, browser)
  const computer = await openApp(browser, await devRequest(request, 'signIn', { userId: bo.user.id, cid: 'computer', kind: 'desktop' }))
  await callFromProfile(hers, bo)
  await expect(incomingCall(computer)).toBeVisible()
  await incomingCall(his).getByRole('button', { name: '接听' }).click()
  await expectStatus(computer, '已经在其他设备接听')
  await expect(incomingCall(computer)).toBeHidden()
  await expect(callTimer(hers)).toHaveText(/[1-9]/)
  await button(his, '挂断').click()
  await expectPage(hers, 'pages/member/user_info')

  await his.goto('about:blank')
  await computer.goto('about:blank')
  await callFromProfile(hers, bo)
  await expect(topPage(hers).getByText('正在等待对方接受邀请')).toBeVisible()
  // A call that is still ringing can be answered after opening the app.
  await his.goto('/')
  await expect(incomingCall(his)).toContainText('安娜')
  await his.goto('about:blank')
  await button(hers, '取消').click()
  await computer.goto(chatAddress(anna))
  await expect(message(computer, '未接电话')).toBeVisible()

  // If the call's page can't be loaded, closing it still ends the call.
  await callFromProfile(hers, bo)
  await expect(incomingCall(computer)).toBeVisible()
  await computer.route('**/assets/**', route => route.abort())
  await incomingCall(computer).getByRole('button', { name: '接听' }).click()
  await expect(callTimer(hers)).toHaveText(/[1-9]/)
  await simulatePhoneEvent(computer, 'back')
  await expectStatus(hers, '通话结束')
})

test('camera, microphone and screen sharing can change during a call, and a denied permission changes nothing', async ({ browser, request }) => {
  const { bo, hers, his } = await openTwoFriends(request, browser)
  await startCall(hers, his, bo, '视频通话')
  const [large, small] = [topPage(his).locator('video').first(), topPage(his).locator('video').last()]
  await expectVideoPlaying(large)
  await expectVideoPlaying(small)
  const choose = async (text: string) => {
    await button(hers, '切换').click()
    await hers.getByRole('button', { name: text }).click()
  }
  await choose('关闭摄像头')
  await expect(topPage(his).locator('video')).toHaveCount(1)
  await choose('打开摄像头')
  await expect(topPage(his).locator('video')).toHaveCount(2)
  await expectVideoPlaying(large)
  await choose('切换摄像头')
  await expectVideoPlaying(large)

  await hers.evaluate(() => navigator.mediaDevices.getDisplayMedia = async () => {
    throw new DOMException('cancelled', 'NotAllowedError')
  })
  await choose('共享桌面')
  await expectVideoPlaying(large)
  await hers.evaluate(() => navigator.mediaDevices.getDisplayMedia = async () => {
    const canvas = document.createElement('canvas')
    setInterval(() => canvas.getContext('2d')!.fillRect(0, 0, Math.random() * 300, 9), 50)
    return canvas.captureStream()
  })
  await choose('共享桌面')
  await expect(large).toHaveClass(/whole/)
  await expectVideoPlaying(large)
  await choose('停止共享')
  await expect(large).not.toHaveClass(/whole/)

  await button(hers, '麦克风').click()
  await expect(button(hers, '麦克风')).toHaveAttribute('aria-pressed', 'false')
  await button(hers, '麦克风').click()
  await waitForVoices(his)
  // During a call, voice messages can't be recorded: they would be heard in the call.
  await openPage(hers, chatAddress(bo).slice(2))
  await topPage(hers).getByRole('button', { name: '语音', exact: true }).click()
  await topPage(hers).getByRole('button', { name: '按住 说话' }).click()
  await expect(hers.getByText('您正在通话中')).toBeVisible()
  await simulatePhoneEvent(hers, 'back')
  // The back key ends a call only after a confirmation.
  await simulatePhoneEvent(his, 'back')
  await his.getByRole('alertdialog').getByRole('button', { name: '结束' }).click()
  await expectPage(hers, 'pages/member/user_info')
})

test('a call without a microphone isn\'t started, and the next call works', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await openTwoFriends(request, browser)
  await simulatePhoneEvent(hers, 'permission', { name: 'microphone', state: 'blocked' })
  await callFromProfile(hers, bo)
  await expectStatus(hers, '请检测摄像头/语音')
  expect(await receivedRequests(request, '/webrtc')).toEqual([])
  await callFromProfile(his, anna)
  await incomingCall(hers).getByRole('button', { name: '接听' }).click()
  await expectStatus(hers, '请检测摄像头/语音')
  await expectStatus(his, '对方已拒绝')
  await simulatePhoneEvent(hers, 'permission', { name: 'microphone', state: 'granted' })
  // If the microphone fails only after a while, its owner gets an explanation instead of a silent call.
  await hers.evaluate(() => navigator.mediaDevices.getUserMedia = () => new Promise((_, reject) => setTimeout(reject, 6000, new DOMException('in use', 'NotReadableError'))))
  await startCall(his, hers, anna)
  await expectStatus(hers, '请检测摄像头/语音')
  await button(hers, '麦克风').click()
  await expectStatus(hers, '设备占用或者没有设备')
})

test('two people who call each other at the same time are connected, and restarting the app ends the call', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await openTwoFriends(request, browser)
  await Promise.all([openPage(hers, `/pages/member/user_info?uid=${bo.user.id}`), openPage(his, `/pages/member/user_info?uid=${anna.user.id}`)])
  // Both invitations are sent before either one arrives.
  await devRequest(request, 'fault', { path: '/webrtc/v', mode: 'slow', ms: 600, times: 2 })
  const openDevices = await trackDevices(his)
  await Promise.all([button(hers, '视频通话').click(), button(his, '语音通话').click()])
  await Promise.all([waitForVoices(hers), waitForVoices(his)])
  await expect(callTimer(hers)).toBeVisible()
  expect(await openDevices()).toEqual(['audio'])
  // "通话结束" is displayed only for a moment, while the other app is still starting.
  await Promise.all([expectStatus(his, '通话结束'), hers.reload()])
  await expectPage(his, 'pages/member/user_info')
  await expect(topPage(hers).getByRole('timer')).toHaveCount(0)
  await startCall(hers, his, bo)
})

/** Prepares `losePackets` before a call starts: only connections that are opened later are affected. */
async function emulateNetwork(page: Page): Promise<CDPSession> {
  const line = await page.context().newCDPSession(page)
  await line.send('Network.enable')
  return line
}

const losePackets = (line: CDPSession, percent: number) => line.send('Network.emulateNetworkConditions', {
  offline: percent === 100,
  latency: 0,
  downloadThroughput: 1e8,
  uploadThroughput: 1e8,
  packetLoss: percent,
} as Parameters<typeof line.send<'Network.emulateNetworkConditions'>>[1])

test('a call survives a short network failure, and ends on both sides after a long one', async ({ browser, request }) => {
  const { bo, hers, his } = await openTwoFriends(request, browser)
  const line = await emulateNetwork(hers)
  await losePackets(line, 0)
  await startCall(hers, his, bo)
  await losePackets(line, 100)
  await expect(topPage(his).getByText('网络不佳，正在重新连接…')).toBeVisible()
  await losePackets(line, 0)
  await expect(topPage(his).getByText('网络不佳，正在重新连接…')).toBeHidden()
  await waitForVoices(hers)
  await waitForVoices(his)
  await Promise.all([hers, his].map(page => page.clock.install()))
  await losePackets(line, 100)
  await Promise.all([hers, his].map(async (page) => {
    await expect(topPage(page).getByText('网络不佳，正在重新连接…')).toBeVisible()
    await page.clock.fastForward(15_000)
    await expect(page.getByText('网络中断，通话已结束')).toBeVisible()
  }))
  await expectPage(hers, 'pages/member/user_info')
  await expectPage(his, 'pages/member/setting')
})

test('packets from strangers don\'t affect a call', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await openTwoFriends(request, browser)
  const stranger = await createPerson(request, '路人', [anna.user.id])
  await callFromProfile(hers, bo)
  await incomingCall(his).getByRole('button', { name: '接听' }).click()
  await expect(callTimer(hers)).toHaveText(/[1-9]/)
  for (const action of ['902', '903', '904', '905', '906', '908', '919', '924', '928'])
    await devRequest(request, 'packet', { userId: anna.user.id, packet: { action, sender: String(stranger.user.id), receiver: String(anna.user.id), content: 'v=0', extra: 'any' } })
  const refused = await request.post('/webrtc/hangup', { data: { targetId: anna.user.id }, headers: { 'access-token': stranger.token } })
  expect(await refused.json()).toMatchObject({ code: 500 })
  await waitForVoices(hers)
  await expect(callTimer(hers)).toBeVisible()
})

const expectInvitation = (page: Page) => expect(topPage(page).getByText('邀请您加入会议')).toBeVisible()
const participantTile = (page: Page, name: string) => topPage(page).getByRole('listitem').filter({ hasText: name })
const participantNames = (page: Page) => topPage(page).getByRole('listitem').allInnerTexts()
const expectMicrophone = (page: Page, name: string, isOn: boolean) => expect(participantTile(page, name).getByLabel(isOn ? '麦克风已打开' : '麦克风已关闭')).toBeVisible()

async function selectMembers(page: Page, ...names: string[]) {
  for (const name of names)
    await topPage(page).getByRole('checkbox', { name }).click()
  await button(page, `确定(${names.length})`).click()
}

test('a group call keeps ringing for the others when one member refuses', async ({ browser, request }) => {
  const people = await createFriends(request, '安娜', '博文', '晨曦')
  const group = await requestAs(request, people[0], 'POST', '/group', { name: '读书会', idList: people.slice(1).map(({ user }) => user.id) })
  const [anna, bo] = await Promise.all(people.slice(0, 2).map(person => openApp(browser, person)))
  await openPage(anna, `/pages/rtc/invite?type=videos&id=${group}`)
  await selectMembers(anna, '博文', '晨曦')
  await expectInvitation(bo)
  await button(bo, '拒绝').click()
  await expect(participantTile(anna, '博文')).toContainText('已拒绝')
  await expect(topPage(anna).getByText('正在呼叫', { exact: true })).toBeVisible()
})

test('four group members see and hear each other while members leave and join', async ({ browser, request }) => {
  test.setTimeout(240_000)
  const people = await createFriends(request, '安娜', '博文', '晨曦', '丁丁', '一一', '二二', '三三', '四四', '五五', '六六')
  const group = await requestAs(request, people[0], 'POST', '/group', { name: '读书会', idList: people.slice(1).map(({ user }) => user.id) })
  const [anna, bo, chen, ding] = await Promise.all(people.slice(0, 4).map(person => openApp(browser, person)))
  const others = [bo, chen, ding]

  await test.step('members accept the invitation', async () => {
    await openPage(anna, `/pages/rtc/invite?type=videos&id=${group}`)
    await expect(topPage(anna).getByText('可邀请8人')).toBeVisible()
    const boxes = topPage(anna).getByRole('checkbox')
    await expect(boxes).toHaveCount(9)
    for (const place of Array.from({ length: 8 }).keys())
      await boxes.nth(place).click()
    await expect(boxes.nth(8)).toBeDisabled()
    for (const place of Array.from({ length: 8 }).keys())
      await boxes.nth(place).click()
    await selectMembers(anna, '博文', '晨曦', '丁丁')
    await Promise.all(others.map(expectInvitation))
    await Promise.all(others.map(page => button(page, '接听').click()))
    const order = await participantNames(anna)
    for (const page of [anna, ...others]) {
      await expect(topPage(page).locator('video')).toHaveCount(4)
      await waitForVoices(page, 3)
    }
    await expectVideoPlaying(participantTile(anna, '博文').locator('video'))
    await expect(participantTile(anna, '博文').locator('.speaking')).toBeVisible()
    expect(await participantNames(anna)).toEqual(order)
  })

  await test.step('members turn off microphones and cameras', async () => {
    await button(chen, '麦克风').click()
    await expectMicrophone(anna, '晨曦', false)
    await button(anna, '全员静音').click()
    await expect(button(bo, '麦克风')).toBeDisabled()
    await expectMicrophone(anna, '博文', false)
    await button(anna, '解除全员静音').click()
    await expectMicrophone(anna, '博文', true)
    await expectMicrophone(anna, '晨曦', false)
    await button(bo, '关闭摄像头').click()
    await expect(participantTile(chen, '博文').locator('video')).toHaveCount(0)
  })

  await test.step('a member leaves, is invited again and refuses', async () => {
    await button(ding, '挂断').click()
    await expect(participantTile(anna, '丁丁')).toContainText('已离开')
    await button(anna, '重新呼叫丁丁').click()
    await expectInvitation(ding)
    await button(ding, '拒绝').click()
    await expect(participantTile(bo, '丁丁')).toContainText('已拒绝')
    expect(await participantNames(anna)).toHaveLength(4)
  })

  await test.step('another member is invited', async () => {
    await button(anna, '邀请').click()
    await anna.getByRole('button', { name: '邀请当前群' }).click()
    await expect(topPage(anna).getByText('可邀请4人')).toBeVisible()
    await expect(topPage(anna).getByRole('checkbox', { name: '博文' })).toBeDisabled()
    await selectMembers(anna, '一一')
    await expect(participantTile(bo, '一一')).toBeVisible()
  })

  await test.step('the caller leaves', async () => {
    await button(anna, '挂断').click()
    await anna.getByRole('button', { name: '退出会议' }).click()
    await expect(participantTile(bo, '安娜')).toContainText('已离开')
    await waitForVoices(bo, 1)
    await button(chen, '挂断').click()
  })

  await test.step('the caller calls again from the call list', async () => {
    await openPage(anna, '/pages/rtc/callList')
    await expect(topPage(anna).getByRole('listitem')).toHaveText(/安娜发起了视频通话.*\(5人\).*已接通 00:0\d:\d\d/)
    await button(bo, '挂断').click()
    await button(anna, '再次呼叫').click()
    await Promise.all(others.map(expectInvitation))
    await button(bo, '接听').click()
    await waitForVoices(anna, 1)
    await button(anna, '挂断').click()
    await anna.getByRole('button', { name: '结束会议' }).click()
    await expect(callTimer(bo)).toHaveCount(0)
    await Promise.all(others.map(page => expectPage(page, 'pages/index/index')))
    await expect(topPage(anna).getByRole('listitem')).toHaveCount(2)
  })
})
