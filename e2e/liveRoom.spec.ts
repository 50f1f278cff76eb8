import type { Browser, Page } from '@playwright/test'
import type { Person } from './people'
import { moves, watchDevices } from './devices'
import { appOf, atRest, button, dev, field, follow, hint, newFriends, newPerson, onPage, onTop, open, panel, requestsTo } from './people'
import { expect, test } from './test'

// Up to three people, one of them with a camera that never rests
test.describe.configure({ timeout: 180_000 })

const says = (page: Page, text: string | RegExp) => onTop(page).getByText(text, { exact: typeof text === 'string' }).first()

/** That person goes on the air. */
async function onAir(browser: Browser, anchor: Person, kind: '视频' | '语音' = '视频'): Promise<Page> {
  const page = await appOf(browser, anchor)
  await open(page, '/pages/live/index')
  // The camera opens once both devices are allowed.
  await onTop(page).locator('video').waitFor()
  await button(page, kind).click()
  await onTop(page).getByRole('button', { name: /^开启(?:视频直播|聊天室)/ }).click()
  await expect(says(page, '0人看过 · 0钻石')).toBeVisible()
  return page
}

async function watching(browser: Browser, viewer: Person, { user }: Person): Promise<Page> {
  const page = await appOf(browser, viewer)
  await open(page, `/pages/live/live_swiper_room?id=${user.id}`)
  await expect(onTop(page).getByRole('log')).toContainText('本平台提倡绿色健康直播')
  return page
}

const chat = (page: Page) => onTop(page).getByRole('log', { name: '聊天' })
/** The one that comes, while another still moves away */
const sheet = (page: Page) => onTop(page).getByRole('dialog').and(page.locator(':not(.rise-leave-active)'))
const told = (page: Page, text: string) => expect(page.locator('.toast').getByText(text)).toBeVisible()

async function write(page: Page, text: string) {
  await field(page, '说点什么!').fill(text)
  await field(page, '说点什么!').press('Enter')
}

/** A finger that moves over the room */
async function swipe(page: Page, x: number, y: number) {
  await page.mouse.move(200, 330)
  await page.mouse.down()
  await page.mouse.move(200 + x, 330 + y, { steps: 6 })
  await page.mouse.up()
}

/** Two flicks so close together that nothing can be entered between them */
const flickTwice = (page: Page) => onTop(page).locator('.full-pager').evaluate((pager) => {
  pager.setPointerCapture = () => {}
  const finger = (type: string, clientY: number) => pager.dispatchEvent(new PointerEvent(type, { pointerId: 1, isPrimary: true, clientX: 180, clientY, bubbles: true }))
  for (let flick = 0; flick < 2; flick++) {
    finger('pointerdown', 600)
    finger('pointermove', 500)
    finger('pointermove', 300)
    finger('pointerup', 300)
  }
})

test('a viewer sees the anchor, both talk in the order written, and the end reaches both', async ({ browser, request }) => {
  const [anna, bo] = [await newPerson(request, '安娜'), await newPerson(request, '博文')]
  const hers = await onAir(browser, anna)
  const his = await watching(browser, bo, anna)
  await moves(onTop(his).locator('video').first())
  await expect(says(his, '1人看过')).toBeVisible()
  await expect(says(hers, /^1人看过/)).toBeVisible()
  await expect(chat(hers)).toContainText('博文 来了')

  // Characters written as HTML does are those that they stand for.
  await write(his, '&lt;b&gt;你好&hearts;')
  await write(his, '第二句')
  await expect(chat(hers).getByRole('button')).toHaveText([/博文：\s*第二句/, /博文：\s*<b>你好♥/])
  await write(hers, '欢迎')
  await expect(chat(his)).toContainText('主播：')

  // Who may not send danmaku learns it, and goes on writing lines.
  await onTop(his).getByRole('switch', { name: '弹幕' }).click()
  await told(his, '只有管理员和Orvane会员才能发弹幕')
  await onTop(hers).getByRole('switch', { name: '弹幕' }).click()
  await write(hers, '这条弹幕比十个字要长一些')
  await told(hers, '弹幕内容不能超过10个字')
  await expect(field(hers, '说点什么!')).toHaveValue('这条弹幕比十个字要长一些')
  await write(hers, '晚上好')
  await expect(onTop(his).locator('.lanes')).toContainText('晚上好')

  await swipe(his, 90, 4)
  await expect(chat(his)).toBeHidden()
  await expect(button(his, '退出直播间')).toBeVisible()
  await swipe(his, -90, 4)
  await expect(chat(his)).toBeVisible()

  await panel(his, 'back')
  await expect(his.getByRole('alertdialog')).toContainText('确定退出直播间吗？')
  await his.getByRole('button', { name: '取消' }).click()
  await open(his, '/pages/live/live_top_up')
  await button(hers, '结束直播').click()
  await expect(hers.getByRole('alertdialog')).toContainText('有1人正在观看你的直播')
  await hers.getByRole('button', { name: '确定' }).click()
  await onPage(hers, 'pages/live/live_anchor_end')
  // The sheet that he reads stays above the room, and the end is there when he is done.
  await told(his, '主播已经下播啦')
  await onPage(his, 'pages/live/live_top_up')
  await panel(his, 'back')
  await onPage(his, 'pages/live/live_end')
})

test('quick taps on a gift are one gift, and likes count once', async ({ browser, request }) => {
  const anna = await newPerson(request, '安娜')
  const bo = await newPerson(request, '博文')
  await dev(request, 'purse', { userId: bo.user.id, diamonds: 100 })
  const hers = await onAir(browser, anna, '语音')
  const his = await watching(browser, bo, anna)
  await dev(request, 'fault', { path: '/imGift/list', mode: 'refuse', times: 4 })
  await his.reload()
  await button(his, '礼物').click()
  // The room, its sheet and each tap ask once.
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
  await expect(chat(hers)).toContainText(/送出.*X3/)
  expect((await requestsTo(request, '/imUserGiftInfo/userGiveGift')).map(({ body }) => body.giftNum)).toEqual([3])
  // A gift whose answer gets lost is paid, and the same once more is another one.
  await dev(request, 'fault', { path: '/imUserGiftInfo/userGiveGift', mode: 'lose' })
  for (const left of ['60', '50']) {
    await sheet(his).getByRole('button', { name: '赠送' }).click()
    await expect(balance).toHaveText(left)
  }
  await sheet(his).getByRole('button', { name: '蛋糕，99钻' }).click()
  await sheet(his).getByRole('button', { name: '赠送' }).click()
  await hint(his, '钻石余额不足')
  await expect(balance).toHaveText('50')
  await panel(his, 'back')

  const likes = (page: Page) => onTop(page).getByRole('button', { name: /^主播/ }).locator('small')
  for (let tap = 0; tap < 4; tap++)
    await button(his, '点赞').click()
  // Around the seats two taps are a like, too.
  await onTop(his).locator('.grid').dblclick({ position: { x: 4, y: 4 } })
  await expect(likes(his)).toHaveText('5 本场点赞')
  await expect(likes(hers)).toHaveText('5 本场点赞')
})

test('a viewer asks for a seat in a voice room, is silenced and taken off it; another one is invited', async ({ browser, request }) => {
  const [anna, bo, chi] = await newFriends(request, '安娜', '博文', '池鱼')
  const hers = await onAir(browser, anna, '语音')
  const [his, third] = await Promise.all([watching(browser, bo, anna), watching(browser, chi, anna)])
  const openDevices = await watchDevices(third)
  // Following on the profile page counts in the room.
  const offer = onTop(third).getByText('关注', { exact: true })
  await expect(offer).toBeVisible()
  await open(third, `/pages/member/user_info?uid=${anna.user.id}`)
  await button(third, '关注').click()
  await expect(button(third, '已关注')).toBeVisible()
  await panel(third, 'back')
  await expect(offer).toBeHidden()
  const seat = (page: Page, name: string) => onTop(page).locator('.grid').getByRole('button', { name })
  await expect(seat(his, '加入连线')).toHaveCount(8)
  await seat(his, '加入连线').first().click()
  await expect(sheet(his)).toContainText('当前仅粉丝可连线，关注一下吧')
  await button(hers, '连线管理').click()
  await sheet(his).getByRole('button', { name: '关注并申请连线' }).click()
  await sheet(hers).getByRole('button', { name: '接受' }).click()
  await panel(hers, 'back')
  for (const page of [hers, his, third])
    await expect(seat(page, '博文')).toBeVisible()

  await seat(hers, '博文').click()
  await sheet(hers).getByRole('button', { name: '静音', exact: true }).click()
  await expect(seat(third, '博文').getByRole('img', { name: '已静音' })).toBeVisible()
  await seat(his, '博文').click()
  await expect(sheet(his).getByRole('button')).toHaveText(['断开连接'])
  await panel(his, 'back')

  await seat(hers, '博文').click()
  await sheet(hers).getByRole('button', { name: '断开连线' }).click()
  await expect(seat(his, '加入连线')).toHaveCount(8)

  await seat(hers, '邀请连线').first().click()
  await sheet(hers).locator('.person', { hasText: '池鱼' }).getByRole('button', { name: '邀请' }).click()
  await expect(third.getByRole('alertdialog')).toContainText('主播邀请您连线是否接受')
  await third.getByRole('button', { name: '接受' }).click()
  await expect(seat(his, '池鱼')).toBeVisible()
  await expect.poll(openDevices).toEqual(['audio'])
  await seat(third, '池鱼').click()
  await sheet(third).getByRole('button', { name: '断开连接' }).click()
  await expect(seat(his, '加入连线')).toHaveCount(8)
  expect(await openDevices()).toEqual([])
})

test('a manager keeps order, and is one no longer when the anchor says so', async ({ browser, request }) => {
  const [anna, bo, chi] = await newFriends(request, '安娜', '博文', '池鱼')
  const hers = await onAir(browser, anna, '语音')
  const [his, third] = await Promise.all([watching(browser, bo, anna), watching(browser, chi, anna)])
  const manage = async (page: Page, name: string, deed: string) => {
    await onTop(page).getByRole('button', { name: /^在线观众/ }).click()
    await sheet(page).getByRole('button', { name }).click()
    await sheet(page).getByRole('button', { name: '管理', exact: true }).click()
    await sheet(page).getByRole('button', { name: deed }).click()
    await expect(sheet(page)).toBeHidden()
  }
  await manage(hers, '博文', '设为管理员')
  await expect(button(his, '连线管理')).toBeVisible()

  await manage(his, '池鱼', '禁言')
  await write(third, '我还能说话吗')
  await expect(field(third, '说点什么!')).toHaveValue('我还能说话吗')
  await manage(his, '池鱼', '拉黑')
  await onPage(third, 'pages/live/live_list')

  await button(hers, '更多').click()
  await sheet(hers).getByRole('button', { name: '管理员' }).click()
  await expect(sheet(hers)).toContainText('管理员（1/10）')
  await sheet(hers).getByRole('button', { name: '移除博文' }).click()
  await expect(sheet(hers)).toContainText('管理员（0/10）')
  await expect(button(his, '连线管理')).toBeHidden()
})

test('the pager enters only where it rests; the room goes on in a small window and leads back', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  await open(page, '/pages/live/live_swiper_room?id=20&type=0&index=1')
  const anchor = () => onTop(page).getByRole('button', { name: /^主播./ })
  await expect(anchor()).toBeVisible()
  const first = await anchor().getAttribute('aria-label')
  await moves(onTop(page).locator('video').first())

  // Over the chat the finger scrolls.
  const { x, y } = (await chat(page).boundingBox())!
  await page.mouse.move(x + 50, y + 60)
  await page.mouse.down()
  await page.mouse.move(x + 50, y - 200, { steps: 5 })
  await page.mouse.up()
  await atRest(page)
  await expect(anchor()).toHaveAttribute('aria-label', first!)

  const entered = async () => (await requestsTo(request, '/imRoomInfo/getUserImRoomInfo')).length
  const before = await entered()
  await flickTwice(page)
  await expect(anchor()).toBeVisible()
  await expect(anchor()).not.toHaveAttribute('aria-label', first!)
  expect(await entered()).toBe(before + 1)
  const second = await anchor().getAttribute('aria-label')

  await open(page, '/pages/member/about')
  const small = page.getByRole('region', { name: '直播小窗' })
  await expect(small).toBeVisible()
  await follow(small.getByRole('button', { name: /^回到/ }))
  await onPage(page, 'pages/live/live_swiper_room')
  await expect(anchor()).toHaveAttribute('aria-label', second!)
  await expect(small).toBeHidden()

  await open(page, '/pages/member/about')
  await small.getByRole('button', { name: '关闭直播小窗' }).click()
  await expect(small).toBeHidden()
  await panel(page, 'back')
  await expect(onTop(page)).not.toHaveAttribute('data-page', 'pages/live/live_swiper_room')

  // A room that the list doesn't hold stays when its record can't be read a second time: there is a way out.
  await dev(request, 'fault', { path: '/imRoomInfo/list', mode: 'slow', ms: 4000 })
  const read = await entered()
  await open(page, '/pages/live/live_swiper_room?id=20&type=2')
  await expect(anchor()).toBeVisible()
  await dev(request, 'fault', { path: '/imRoomInfo/getUserImRoomInfo', mode: 'refuse', message: '系统繁忙' })
  await expect.poll(entered).toBe(read + 2)
  await hint(page, '系统繁忙')
  await atRest(page)
  await expect(button(page, '退出直播间')).toBeVisible()
})
