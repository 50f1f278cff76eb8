import type { APIRequestContext, Browser, CDPSession, Page } from '@playwright/test'
import type { Person } from './people'
import { chatWith, message } from './chats'
import { moves, watchDevices } from './devices'
import { appOf, ask, button, dev, newFriends, newPerson, onPage, onTop, open, panel, requestsTo } from './people'
import { expect, test } from './test'

const ringing = (page: Page) => page.getByRole('alertdialog', { name: /来电/ })
const clock = (page: Page) => onTop(page).getByRole('timer')
const says = (page: Page, text: string | RegExp) => expect(page.getByRole('status').getByText(text, { exact: true }).first()).toBeVisible()

async function callFromProfile(page: Page, { user }: Person, kind: '语音通话' | '视频通话' = '语音通话') {
  await open(page, `/pages/member/user_info?uid=${user.id}`)
  await button(page, kind).click()
}

async function twoFriends(request: APIRequestContext, browser: Browser) {
  const [anna, bo] = await newFriends(request, '安娜', '博文')
  const [hers, his] = await Promise.all([appOf(browser, anna), appOf(browser, bo, '/#/pages/member/setting')])
  return { anna, bo, hers, his }
}

async function talk(page: Page, other: Page, person: Person, kind?: '语音通话' | '视频通话') {
  await callFromProfile(page, person, kind)
  await ringing(other).getByRole('button', { name: '接听' }).click()
  await Promise.all([page, other].map(one => expect(clock(one)).toHaveText(/[1-9]/)))
}

/** The test's microphones beep once a second. */
function hears(page: Page, voices = 1): Promise<unknown> {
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

test('two talk until one hangs up, and both chats keep how long', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await twoFriends(request, browser)
  const devices = await Promise.all([hers, his].map(watchDevices))
  await callFromProfile(hers, bo)
  await expect(onTop(hers).getByText('正在等待对方接受邀请')).toBeVisible()
  await expect(ringing(his)).toContainText('安娜邀请您进行语音通话...')
  await onPage(his, 'pages/member/setting')
  // Nothing is heard of him before he has answered.
  expect(await requestsTo(request, '/webrtc/transmit')).toEqual([])
  await ringing(his).getByRole('button', { name: /安娜/ }).click()
  await expect(onTop(his).getByText('对方邀请您进行语音通话')).toBeVisible()
  await hers.clock.install()
  await his.clock.install()
  await button(his, '接听').click()
  await expect(clock(hers)).toHaveText(/[1-9]/)
  await expect(clock(his)).toHaveText(/[1-9]/)
  await Promise.all([hears(hers), hears(his)])
  await Promise.all([hers.clock.fastForward(60_000), his.clock.fastForward(60_000)])
  await expect(clock(hers)).toHaveText(/00:01:\d\d/)
  await button(hers, '挂断').click()

  await onPage(hers, 'pages/member/user_info')
  await onPage(his, 'pages/member/setting')
  expect(await Promise.all(devices.map(open => open()))).toEqual([[], []])
  await open(hers, chatWith(bo).slice(2))
  await open(his, chatWith(anna).slice(2))
  await expect(message(hers, /通话时长: 00:01:\d\d/)).toBeVisible()
  await expect(message(his, /通话时长: 00:01:\d\d/)).toBeVisible()
  expect(await message(his, /通话时长/).textContent()).toContain((await message(hers, /通话时长/).textContent())!.match(/\d\d:\d\d:\d\d/)![0])

  // A tap on the line of a call must not ring anybody.
  await expect(message(his, /通话时长/).locator('[data-said]').getByRole('button')).toHaveCount(0)
})

test('a call is refused, taken back, not answered, and meets a busy one; each time the line is free again', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await twoFriends(request, browser)
  // It rings above what is asked at that moment.
  await button(his, '退出登录').click()
  await callFromProfile(hers, bo)
  await ringing(his).getByRole('button', { name: '拒绝' }).click()
  await his.getByRole('button', { name: '取消' }).click()
  await says(hers, '对方已拒绝')
  await panel(his, 'hide')
  await callFromProfile(hers, bo)
  await expect(ringing(his)).toBeVisible()
  await panel(his, 'show')
  await panel(his, 'notice', { payload: { type: '900', id: anna.user.id } })
  await expect(ringing(his)).toBeVisible()
  await his.waitForTimeout(2000)
  await onPage(his, 'pages/member/setting')
  await panel(hers, 'back')
  await expect(ringing(his)).toBeHidden()

  await hers.clock.install()
  await callFromProfile(hers, bo, '视频通话')
  await expect(ringing(his)).toContainText('视频通话')
  await hers.clock.fastForward(61_000)
  await expect(ringing(his)).toBeHidden()
  await onPage(hers, 'pages/member/user_info')

  const carl = await newPerson(request, '卡尔', [bo.user.id])
  const third = await appOf(browser, carl)
  await talk(his, hers, anna)
  await callFromProfile(third, bo)
  await says(third, '对方正忙')
  await expect(ringing(his)).toBeHidden()
  await hears(hers)
  await button(his, '挂断').click()

  await open(hers, chatWith(bo).slice(2))
  await open(his, chatWith(anna).slice(2))
  await expect(onTop(hers).getByRole('article')).toHaveText([/对方已拒绝/, /已取消/, /已取消/, /通话时长/])
  await expect(onTop(his).getByRole('article')).toHaveText([/已拒绝/, /对方已取消/, /对方已取消/, /通话时长/])
})

test('a call that was taken back is one line, whenever the called app starts anew', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await twoFriends(request, browser)
  const call = async () => {
    await callFromProfile(hers, bo)
    await expect(ringing(his)).toBeVisible()
  }
  const reads = async (...lines: RegExp[]) => {
    await his.goto('about:blank')
    await his.goto(chatWith(anna))
    await expect(onTop(his).getByRole('article')).toHaveText(lines)
  }
  await call()
  await button(hers, '取消').click()
  await expect(ringing(his)).toBeHidden()
  await reads(/对方已取消/)
  await call()
  await his.reload()
  await expect(ringing(his)).toBeVisible()
  await button(hers, '取消').click()
  await expect(ringing(his)).toBeHidden()
  await reads(/对方已取消/, /对方已取消/)
  await call()
  await his.goto('about:blank')
  await button(hers, '取消').click()
  await onPage(hers, 'pages/member/user_info')
  await reads(/对方已取消/, /对方已取消/, /未接电话/)
  // What the server would still bring comes with the next start at the latest.
  await reads(/对方已取消/, /对方已取消/, /未接电话/)
})

test('a word of a call whose answer gets lost is said again, and the next call has words of its own', async ({ browser, request }) => {
  const { bo, hers, his } = await twoFriends(request, browser)
  for (const path of ['/webrtc/voice', '/webrtc/accept']) {
    await dev(request, 'fault', { path, mode: 'lose' })
    await talk(hers, his, bo)
    await button(hers, '挂断').click()
    await onPage(his, 'pages/member/setting')
  }
  await dev(request, 'fault', { path: '/webrtc/cancel', mode: 'lose' })
  for (let times = 2; times; times--) {
    await callFromProfile(hers, bo)
    await expect(ringing(his)).toBeVisible()
    await button(hers, '取消').click()
    await expect(ringing(his)).toBeHidden()
  }
})

test('every device rings, one answers, and who was away reads what was missed', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await twoFriends(request, browser)
  const computer = await appOf(browser, await dev(request, 'signIn', { userId: bo.user.id, cid: 'computer', kind: 'desktop' }))
  await callFromProfile(hers, bo)
  await expect(ringing(computer)).toBeVisible()
  await ringing(his).getByRole('button', { name: '接听' }).click()
  await says(computer, '已经在其他设备接听')
  await expect(ringing(computer)).toBeHidden()
  await expect(clock(hers)).toHaveText(/[1-9]/)
  await button(his, '挂断').click()
  await onPage(hers, 'pages/member/user_info')

  await his.goto('about:blank')
  await computer.goto('about:blank')
  await callFromProfile(hers, bo)
  await expect(onTop(hers).getByText('正在等待对方接受邀请')).toBeVisible()
  // Whoever comes while it rings may still answer.
  await his.goto('/')
  await expect(ringing(his)).toContainText('安娜')
  await his.goto('about:blank')
  await button(hers, '取消').click()
  await computer.goto(chatWith(anna))
  await expect(message(computer, '未接电话')).toBeVisible()
})

test('camera, microphone and screen change while two talk, and a refused choice changes nothing', async ({ browser, request }) => {
  const { bo, hers, his } = await twoFriends(request, browser)
  await talk(hers, his, bo, '视频通话')
  const [large, small] = [onTop(his).locator('video').first(), onTop(his).locator('video').last()]
  await moves(large)
  await moves(small)
  const choose = async (text: string) => {
    await button(hers, '切换').click()
    await hers.getByRole('button', { name: text }).click()
  }
  await choose('关闭摄像头')
  await expect(onTop(his).locator('video')).toHaveCount(1)
  await choose('打开摄像头')
  await expect(onTop(his).locator('video')).toHaveCount(2)
  await moves(large)
  await choose('切换摄像头')
  await moves(large)

  await hers.evaluate(() => navigator.mediaDevices.getDisplayMedia = async () => {
    throw new DOMException('cancelled', 'NotAllowedError')
  })
  await choose('共享桌面')
  await moves(large)
  await hers.evaluate(() => navigator.mediaDevices.getDisplayMedia = async () => {
    const canvas = document.createElement('canvas')
    setInterval(() => canvas.getContext('2d')!.fillRect(0, 0, Math.random() * 300, 9), 50)
    return canvas.captureStream()
  })
  await choose('共享桌面')
  await expect(large).toHaveClass(/whole/)
  await moves(large)
  await choose('停止共享')
  await expect(large).not.toHaveClass(/whole/)

  await button(hers, '麦克风').click()
  await expect(button(hers, '麦克风')).toHaveAttribute('aria-pressed', 'false')
  await button(hers, '麦克风').click()
  await hears(his)
  // What is said to somebody else isn't for the one on the line.
  await open(hers, chatWith(bo).slice(2))
  await onTop(hers).getByRole('button', { name: '语音', exact: true }).click()
  await onTop(hers).getByRole('button', { name: '按住 说话' }).click()
  await expect(hers.getByText('您正在通话中')).toBeVisible()
  await panel(hers, 'back')
  // A slip of the finger ends no talk.
  await panel(his, 'back')
  await his.getByRole('alertdialog').getByRole('button', { name: '结束' }).click()
  await onPage(hers, 'pages/member/user_info')
})

test('without a microphone nobody is called, and right after one can be called', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await twoFriends(request, browser)
  await panel(hers, 'permission', { name: 'microphone', state: 'blocked' })
  await callFromProfile(hers, bo)
  await says(hers, '请检测摄像头/语音')
  expect(await requestsTo(request, '/webrtc')).toEqual([])
  await callFromProfile(his, anna)
  await ringing(hers).getByRole('button', { name: '接听' }).click()
  await says(hers, '请检测摄像头/语音')
  await says(his, '对方已拒绝')
  await panel(hers, 'permission', { name: 'microphone', state: 'granted' })
  // One that takes its time to fail leaves a line on which nobody hears her: she reads why.
  await hers.evaluate(() => navigator.mediaDevices.getUserMedia = () => new Promise((_, reject) => setTimeout(reject, 6000, new DOMException('in use', 'NotReadableError'))))
  await talk(his, hers, anna)
  await says(hers, '请检测摄像头/语音')
  await button(hers, '麦克风').click()
  await says(hers, '设备占用或者没有设备')
})

test('two who call each other at once talk, and an app that starts anew ends the call', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await twoFriends(request, browser)
  await Promise.all([open(hers, `/pages/member/user_info?uid=${bo.user.id}`), open(his, `/pages/member/user_info?uid=${anna.user.id}`)])
  // Each invitation reaches the other while the own one is on its way.
  await dev(request, 'fault', { path: '/webrtc/voice', mode: 'slow', ms: 600, times: 2 })
  await Promise.all([button(hers, '语音通话').click(), button(his, '语音通话').click()])
  await Promise.all([hears(hers), hears(his)])
  await expect(clock(hers)).toBeVisible()
  // He reads it for a moment only, while her app is still starting.
  await Promise.all([says(his, '通话结束'), hers.reload()])
  await onPage(his, 'pages/member/user_info')
  await expect(onTop(hers).getByRole('timer')).toHaveCount(0)
  await talk(hers, his, bo)
})

/** Only what is told before a connection begins counts for it. */
async function network(page: Page): Promise<CDPSession> {
  const line = await page.context().newCDPSession(page)
  await line.send('Network.enable')
  return line
}

const lose = (line: CDPSession, percent: number) => line.send('Network.emulateNetworkConditions', {
  offline: percent === 100,
  latency: 0,
  downloadThroughput: 1e8,
  uploadThroughput: 1e8,
  packetLoss: percent,
} as Parameters<typeof line.send<'Network.emulateNetworkConditions'>>[1])

test('a call outlives a pause of the network, and ends on both sides when it lasts', async ({ browser, request }) => {
  const { bo, hers, his } = await twoFriends(request, browser)
  const line = await network(hers)
  await lose(line, 0)
  await talk(hers, his, bo)
  await lose(line, 100)
  await expect(onTop(his).getByText('网络不佳，正在重新连接…')).toBeVisible()
  await lose(line, 0)
  await expect(onTop(his).getByText('网络不佳，正在重新连接…')).toBeHidden()
  await hears(hers)
  await hears(his)
  await Promise.all([hers, his].map(page => page.clock.install()))
  await lose(line, 100)
  await Promise.all([hers, his].map(async (page) => {
    await expect(onTop(page).getByText('网络不佳，正在重新连接…')).toBeVisible()
    await page.clock.fastForward(15_000)
    await expect(page.getByText('网络中断，通话已结束')).toBeVisible()
  }))
  await onPage(hers, 'pages/member/user_info')
  await onPage(his, 'pages/member/setting')
})

test('what strangers send changes no call', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await twoFriends(request, browser)
  const stranger = await newPerson(request, '路人', [anna.user.id])
  await callFromProfile(hers, bo)
  await ringing(his).getByRole('button', { name: '接听' }).click()
  await expect(clock(hers)).toHaveText(/[1-9]/)
  for (const action of ['902', '903', '904', '905', '906', '908', '919', '924', '928'])
    await dev(request, 'packet', { userId: anna.user.id, packet: { action, sender: String(stranger.user.id), receiver: String(anna.user.id), content: 'v=0', extra: 'any' } })
  const refused = await request.post('/webrtc/hangup', { data: { targetId: anna.user.id }, headers: { 'access-token': stranger.token } })
  expect(await refused.json()).toMatchObject({ code: 500 })
  await hears(hers)
  await expect(clock(hers)).toBeVisible()
})

const isCalled = (page: Page) => expect(onTop(page).getByText('邀请您加入会议')).toBeVisible()
const tile = (page: Page, name: string) => onTop(page).getByRole('listitem').filter({ hasText: name })
const tiles = (page: Page) => onTop(page).getByRole('listitem').allInnerTexts()
const microphone = (page: Page, name: string, isOn: boolean) => expect(tile(page, name).getByLabel(isOn ? '麦克风已打开' : '麦克风已关闭')).toBeVisible()

async function pick(page: Page, ...names: string[]) {
  for (const name of names)
    await onTop(page).getByRole('checkbox', { name }).click()
  await button(page, `确定(${names.length})`).click()
}

test('a call of several rings on for the others when one refuses', async ({ browser, request }) => {
  const people = await newFriends(request, '安娜', '博文', '晨曦')
  const group = await ask(request, people[0], 'POST', '/group', { name: '读书会', idList: people.slice(1).map(({ user }) => user.id) })
  const [anna, bo] = await Promise.all(people.slice(0, 2).map(person => appOf(browser, person)))
  await open(anna, `/pages/rtc/invite?type=videos&id=${group}`)
  await pick(anna, '博文', '晨曦')
  await isCalled(bo)
  await button(bo, '拒绝').click()
  await expect(tile(anna, '博文')).toContainText('已拒绝')
  await expect(onTop(anna).getByText('正在呼叫', { exact: true })).toBeVisible()
})

test('four of a group see and hear each other, whoever comes and goes', async ({ browser, request }) => {
  test.setTimeout(240_000)
  const people = await newFriends(request, '安娜', '博文', '晨曦', '丁丁', '一一', '二二', '三三', '四四', '五五', '六六')
  const group = await ask(request, people[0], 'POST', '/group', { name: '读书会', idList: people.slice(1).map(({ user }) => user.id) })
  const [anna, bo, chen, ding] = await Promise.all(people.slice(0, 4).map(person => appOf(browser, person)))
  const others = [bo, chen, ding]

  await test.step('they are invited and meet', async () => {
    await open(anna, `/pages/rtc/invite?type=videos&id=${group}`)
    await expect(onTop(anna).getByText('可邀请8人')).toBeVisible()
    const boxes = onTop(anna).getByRole('checkbox')
    await expect(boxes).toHaveCount(9)
    for (const place of Array.from({ length: 8 }).keys())
      await boxes.nth(place).click()
    await expect(boxes.nth(8)).toBeDisabled()
    for (const place of Array.from({ length: 8 }).keys())
      await boxes.nth(place).click()
    await pick(anna, '博文', '晨曦', '丁丁')
    await Promise.all(others.map(isCalled))
    await Promise.all(others.map(page => button(page, '接听').click()))
    const order = await tiles(anna)
    for (const page of [anna, ...others]) {
      await expect(onTop(page).locator('video')).toHaveCount(4)
      await hears(page, 3)
    }
    await moves(tile(anna, '博文').locator('video'))
    await expect(tile(anna, '博文').locator('.speaking')).toBeVisible()
    expect(await tiles(anna)).toEqual(order)
  })

  await test.step('microphones and cameras close', async () => {
    await button(chen, '麦克风').click()
    await microphone(anna, '晨曦', false)
    await button(anna, '全员静音').click()
    await expect(button(bo, '麦克风')).toBeDisabled()
    await microphone(anna, '博文', false)
    await button(anna, '解除全员静音').click()
    await microphone(anna, '博文', true)
    await microphone(anna, '晨曦', false)
    await button(bo, '关闭摄像头').click()
    await expect(tile(chen, '博文').locator('video')).toHaveCount(0)
  })

  await test.step('one leaves, is called again and refuses', async () => {
    await button(ding, '挂断').click()
    await expect(tile(anna, '丁丁')).toContainText('已离开')
    await button(anna, '重新呼叫丁丁').click()
    await isCalled(ding)
    await button(ding, '拒绝').click()
    await expect(tile(bo, '丁丁')).toContainText('已拒绝')
    expect(await tiles(anna)).toHaveLength(4)
  })

  await test.step('somebody else is invited', async () => {
    await button(anna, '邀请').click()
    await anna.getByRole('button', { name: '邀请当前群' }).click()
    await expect(onTop(anna).getByText('可邀请4人')).toBeVisible()
    await expect(onTop(anna).getByRole('checkbox', { name: '博文' })).toBeDisabled()
    await pick(anna, '一一')
    await expect(tile(bo, '一一')).toBeVisible()
  })

  await test.step('the caller leaves', async () => {
    await button(anna, '挂断').click()
    await anna.getByRole('button', { name: '退出会议' }).click()
    await expect(tile(bo, '安娜')).toContainText('已离开')
    await hears(bo, 1)
    await button(chen, '挂断').click()
  })

  await test.step('and calls again from the list', async () => {
    await open(anna, '/pages/rtc/callList')
    await expect(onTop(anna).getByRole('listitem')).toHaveText(/安娜发起了视频通话.*\(5人\).*已接通 00:0\d:\d\d/)
    await button(bo, '挂断').click()
    await button(anna, '再次呼叫').click()
    await Promise.all(others.map(isCalled))
    await button(bo, '接听').click()
    await hears(anna, 1)
    await button(anna, '挂断').click()
    await anna.getByRole('button', { name: '结束会议' }).click()
    await expect(clock(bo)).toHaveCount(0)
    await Promise.all(others.map(page => onPage(page, 'pages/index/index')))
    await expect(onTop(anna).getByRole('listitem')).toHaveCount(2)
  })
})
