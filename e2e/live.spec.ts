import type { Locator, Page } from '@playwright/test'
import type { Person } from './people'
import { moves, watchDevices } from './devices'
import { appOf, ask, button, dev, field, follow, hint, newPerson, onPage, onTop, open, panel, requestsTo, tab } from './people'
import { expect, test } from './test'

const told = (page: Page, text: string) => expect(page.locator('.toast').getByText(text)).toBeVisible()
const question = (page: Page) => page.getByRole('alertdialog')
const picture = (page: Page) => onTop(page).locator('video').first()

/** How light the green test picture is, from 0 to 255 */
const light = (picture: Locator) => picture.evaluate((video: HTMLVideoElement) => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 30, height: 30 })
  const pen = canvas.getContext('2d')!
  pen.drawImage(video, 0, 0, 30, 30)
  const { data } = pen.getImageData(0, 0, 30, 30)
  return data.reduce((sum, value, at) => at % 4 === 1 ? sum + value : sum, 0) / (data.length / 4)
})

const start = (page: Page) => onTop(page).getByRole('button', { name: '开启视频直播' }).click()
const more = async (page: Page, name: string) => {
  await button(page, '更多').click()
  await onTop(page).getByRole('dialog').getByRole('button', { name, exact: true }).click()
}

test('an anchor prepares a room, is found and seen, shares the screen, and comes back after a reload', async ({ browser, request }) => {
  test.setTimeout(180_000)
  const [anna, bo] = [await newPerson(request, '安娜'), await newPerson(request, '博文')]
  const [hers, his] = [await appOf(browser, anna), await appOf(browser, bo)]
  const openDevices = await watchDevices(hers)
  await open(hers, '/pages/live/index')
  await moves(picture(hers))
  // Nobody is heard before he is on air, and a voice needs no camera.
  expect(await openDevices()).toEqual(['video'])
  await button(hers, '语音').click()
  await expect.poll(openDevices).toEqual([])
  await button(hers, '视频').click()
  await onTop(hers).getByRole('button', { name: '修改标题' }).click()
  await field(hers, '请输入直播标题').fill('一起看海')
  await button(hers, '位置：开启位置').click()
  await expect(button(hers, '位置：杭州市')).toBeVisible()
  await button(hers, '所有人可见').click()
  await onTop(hers).getByRole('button', { name: '部分可见' }).click()
  await told(hers, 'Orvane会员才可开启部分可见')
  await panel(hers, 'back')
  await start(hers)
  await onPage(hers, 'pages/live/live_room')
  await expect.poll(openDevices).toEqual(['audio', 'video'])

  await tab(his, '直播').click()
  await follow(onTop(his).getByRole('button', { name: /一起看海/ }))
  await onPage(his, 'pages/live/live_swiper_room')
  await moves(picture(his))
  await expect(onTop(his).getByText('1人看过')).toBeVisible()

  const before = await light(picture(his))
  await more(hers, '美颜')
  await onTop(hers).getByRole('button', { name: '滤镜' }).click()
  const { width, height } = (await onTop(hers).locator('.van-slider').boundingBox())!
  await onTop(hers).locator('.van-slider').click({ position: { x: width - 2, y: height / 2 }, force: true })
  await expect(onTop(hers).getByRole('slider')).toHaveAttribute('aria-valuenow', '9')
  await expect.poll(async () => await light(picture(his)) - before).toBeGreaterThan(6)
  await panel(hers, 'back')

  await hers.evaluate(() => navigator.mediaDevices.getDisplayMedia = async () => {
    const canvas = document.createElement('canvas')
    setInterval(() => canvas.getContext('2d')!.fillRect(0, 0, Math.random() * 300, 9), 50)
    return canvas.captureStream()
  })
  await more(hers, '屏幕共享')
  await told(hers, '您已开启屏幕共享，可返回桌面操作')
  await expect(picture(his)).toHaveClass(/whole/)
  await more(hers, '停止屏幕共享')
  await expect(picture(his)).not.toHaveClass(/whole/)

  // Somebody else's room costs the own one: that is asked, and can be answered.
  await panel(hers, 'link', { text: `kvtim://${JSON.stringify({ t: 3, i: 20 })}` })
  await expect(question(hers)).toContainText('您正在直播，离开后直播将结束')
  await question(hers).getByRole('button', { name: '取消' }).click()

  // A reload shows and opens nothing by itself; the room waits for its anchor.
  await hers.reload()
  await expect(onTop(his).getByText('主播暂时离开')).toBeVisible()
  await expect(question(hers)).toContainText('您正在直播，是否继续？')
  await question(hers).getByRole('button', { name: '继续直播' }).click()
  await expect(onTop(his).getByText('主播暂时离开')).toBeHidden()
  // Who is heard again can close the microphone.
  await more(hers, '静音')
  await told(hers, '您静音了')
  await more(hers, '取消静音')
  await moves(picture(his))

  // The answer to the end gets lost; it ends all the same, and the figures are there.
  await dev(request, 'fault', { path: '/imRoomInfo/leaveImRoom', mode: 'lose' })
  await button(hers, '结束直播').click()
  await question(hers).getByRole('button', { name: '确定' }).click()
  await onPage(hers, 'pages/live/live_anchor_end')
  await expect(onTop(hers).getByRole('definition')).toHaveText(['0', '0', '1', '0', '0', '0'])
  await onPage(his, 'pages/live/live_end')
  await expect(onTop(his).getByText('安娜')).toBeVisible()
})

test('who turns back while the room begins isn\'t on air, and his camera is off', async ({ browser, request }) => {
  const anna = await newPerson(request, '安娜')
  const hers = await appOf(browser, anna)
  const openDevices = await watchDevices(hers)
  await open(hers, '/pages/live/index')
  await moves(picture(hers))
  // The finger finds the words for another cover where they are seen; no test may scroll them into sight.
  const chooser = hers.waitForEvent('filechooser')
  const words = (await button(hers, '更换封面').boundingBox())!
  await hers.mouse.click(words.x + words.width / 2, words.y + words.height / 2)
  await (await chooser).setFiles({ name: 'sea.png', mimeType: 'image/png', buffer: await hers.screenshot() })
  await expect(onTop(hers).locator('.cover img')).toHaveAttribute('src', /^blob:/)
  // Covered by another page, as by that of a call, it leaves the camera alone.
  await open(hers, '/pages/member/setting')
  await expect.poll(openDevices).toEqual([])
  await panel(hers, 'back')
  await moves(picture(hers))
  await dev(request, 'fault', { path: '/imRoomInfo/add', mode: 'refuse', message: '系统繁忙' })
  await start(hers)
  await hint(hers, '系统繁忙')
  for (const [at, turnBack] of [() => panel(hers, 'back'), () => open(hers, '/pages/index/index')].entries()) {
    await dev(request, 'fault', { path: '/imRoomInfo/add', mode: 'slow', ms: 3000 })
    await start(hers)
    await expect.poll(async () => (await requestsTo(request, '/imRoomInfo/add')).length).toBe(at + 2)
    await turnBack()
    await expect.poll(async () => (await requestsTo(request, '/imRoomInfo/leaveImRoom')).length, { timeout: 15_000 }).toBe(at + 1)
    await onPage(hers, ['pages/live/index', 'pages/index/index'][at])
  }
  // Nor is who gives up because no answer came.
  await open(hers, '/pages/live/index')
  await moves(picture(hers))
  await dev(request, 'fault', { path: '/imRoomInfo/add', mode: 'lose' })
  await start(hers)
  await hint(hers, '网络连接失败，请稍后重试')
  await panel(hers, 'back')
  await expect.poll(async () => (await requestsTo(request, '/imRoomInfo/leaveImRoom')).length).toBe(3)
  expect(await openDevices()).toEqual([])
  expect(await ask(request, anna, 'GET', `/imRoomInfo/getImRoomIng?roomId=${anna.user.id}&version=1`)).toMatchObject({ flag: false })

  // Nor is who has signed out.
  await open(hers, '/pages/live/index')
  await moves(picture(hers))
  await start(hers)
  await onPage(hers, 'pages/live/live_room')
  await open(hers, '/pages/member/setting')
  await button(hers, '退出登录').click()
  await question(hers).getByRole('button', { name: '确定' }).click()
  await onPage(hers, 'pages/auth/login_arr')
  expect(await openDevices()).toEqual([])
  const other = await newPerson(request, '博文')
  expect(await ask(request, other, 'GET', `/imRoomInfo/getImRoomIng?roomId=${anna.user.id}&version=1`)).toMatchObject({ flag: false })
})

test('a password opens a room for who has it, and a card leads to its end', async ({ browser, request }) => {
  test.setTimeout(150_000)
  const bo = await newPerson(request, '博文')
  const member: Person = await dev(request, 'signIn', { userId: 1, cid: 'member' })
  const [hers, his] = [await appOf(browser, member), await appOf(browser, bo)]
  await open(hers, '/pages/live/index')
  const choose = async () => {
    await onTop(hers).locator('.marks button').last().click()
    await follow(onTop(hers).getByRole('dialog').getByRole('button', { name: '直播密码' }))
    await onPage(hers, 'pages/live/encryption')
  }
  await choose()
  // Without a confirmation the choice stays as it was.
  await panel(hers, 'back')
  await expect(onTop(hers).locator('.marks')).toContainText('所有人可见')
  await choose()
  const password = (await onTop(hers).getByRole('definition').first().textContent())!.trim()
  expect(password).toMatch(/^\d{6}$/)
  await follow(button(hers, '确认'))
  await expect(onTop(hers).locator('.marks')).toContainText('直播密码')
  // Opened again to read it, the page shows the same one.
  await choose()
  await expect(onTop(hers).getByRole('definition').first()).toHaveText(password)
  await follow(button(hers, '确认'))
  await start(hers)
  await onPage(hers, 'pages/live/live_room')

  await open(his, '/pages/live/live_list')
  await follow(onTop(his).getByRole('button', { name: /陈雨正在直播/ }))
  await onPage(his, 'pages/live/password')
  await expect(onTop(his).getByRole('group', { name: '数字键盘' })).toBeVisible()
  await his.keyboard.type(password === '123456' ? '654321' : '123456')
  await button(his, '确认').click()
  await hint(his, '直播密码错误')
  for (let digit = 0; digit < 6; digit++)
    await his.keyboard.press('Backspace')
  await his.keyboard.type(password)
  await button(his, '确认').click()
  await onPage(his, 'pages/live/live_room')
  await moves(picture(his))

  // A super user chooses how he comes in, and nobody hears of it.
  const chen = await newPerson(request, '晨曦')
  await dev(request, 'live', { userId: chen.user.id, isSuperUser: true })
  const third = await appOf(browser, chen)
  await panel(third, 'link', { text: `kvtim://${JSON.stringify({ t: 3, i: 1 })}` })
  await follow(button(third, '隐身进入'))
  await onPage(third, 'pages/live/live_room')
  await moves(picture(third))
  await expect(onTop(hers).getByRole('button', { name: '在线观众1人' })).toBeVisible()

  // An anchor who is taken off the air finds his figures too, also when he reads something else just then.
  await open(hers, '/pages/member/agreement?type=privacy')
  await ask(request, chen, 'POST', '/imRoomInfo/superUserCloseRoom', { roomId: 1 })
  await told(hers, '您的直播已被结束')
  await panel(hers, 'back')
  await onPage(hers, 'pages/live/live_anchor_end')
  await onPage(his, 'pages/live/live_end')
  await panel(his, 'link', { text: `kvtim://${JSON.stringify({ t: 3, i: 1 })}` })
  await told(his, '主播已经下播啦')
})

test('a link from the web shows no camera before a tap', async ({ browser, request }) => {
  for (const path of ['live/index', 'index/scan']) {
    const page = await appOf(browser, await newPerson(request, '安娜'), `/#/pages/${path}`)
    await onPage(page, `pages/${path}`)
    await expect(question(page)).toContainText('是否打开摄像头？')
    expect(await page.evaluate(() => [...document.querySelectorAll('video')].filter(({ srcObject }) => srcObject))).toEqual([])
    await question(page).getByRole('button', { name: '打开' }).click()
    await moves(picture(page))
  }
})
