import type { APIRequestContext, Browser, Locator, Page } from '@playwright/test'
import type { Buffer } from 'node:buffer'
import type { Person } from './people'
import { appOf, ask, atRest, button, dev, follow, hint, newFriends, newPerson, onPage, onTop, open, panel, requestsTo, tab } from './people'
import { expect, test } from './test'

const post = (page: Page) => onTop(page).locator('article:not([inert] *)')
const mark = (page: Page, name: string) => post(page).getByRole('button', { name, exact: true })

/** A flick, as a thumb makes it */
async function flick(page: Page, x: number, y: number, from: { x: number, y: number } = { x: 180, y: 450 }) {
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  for (let step = 1; step <= 4; step++)
    await page.mouse.move(from.x + x * step / 4, from.y + y * step / 4)
  await page.mouse.up()
}

async function pullDown(page: Page, from: Locator) {
  const finger = await page.context().newCDPSession(page)
  const { x, y, height } = (await from.boundingBox())!
  const touch = (type: 'touchStart' | 'touchMove', down: number) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: x + 20, y: y + height / 2 + down }] })
  await touch('touchStart', 0)
  for (let down = 20; down <= 200; down += 20)
    await touch('touchMove', down)
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

const publish = (request: APIRequestContext, person: Person, text: string, fields: object = {}) =>
  ask(request, person, 'POST', '/momentNew/publishDynamic', { text, type: 'arr', content: [], visibleType: 0, ...fields })

async function twoReaders(request: APIRequestContext, browser: Browser) {
  const [me, other] = await newFriends(request, '陈雨', '林晓峰')
  await publish(request, other, '第一条')
  await publish(request, other, '第二条', { type: 'image', content: ['hills-1', 'sea-2', 'city-3'].map(name => `/file/album/drawn-${name}.png`) })
  const [mine, theirs] = await Promise.all([appOf(browser, me), appOf(browser, other)])
  for (const page of [mine, theirs])
    await follow(tab(page, '动态'))
  return { me, other, mine, theirs }
}

test('a flick turns one post, a swipe its pictures, and a heart is only tapped by a finger that rests', async ({ browser, request }) => {
  const { mine, theirs } = await twoReaders(request, browser)
  await expect(post(mine)).toContainText('第二条')
  await flick(mine, 60, 0)
  await expect(post(mine)).toContainText('3/3')
  await flick(mine, -60, 0)
  await expect(post(mine)).toContainText('1/3')
  await flick(mine, 0, 300)
  await expect(post(mine)).toContainText('第二条')

  await mark(mine, '点赞').click()
  await expect(mark(mine, '点赞')).toHaveText('1')
  const heart = (await mark(mine, '点赞').boundingBox())!
  await flick(mine, 0, -260, { x: heart.x + 20, y: heart.y + 20 })
  await expect(post(mine)).toContainText('第一条')
  await expect(mark(mine, '点赞')).toHaveText('0')
  await flick(mine, 0, 260)
  await expect(mark(mine, '点赞')).toHaveText('1')
  await onTop(theirs).getByRole('button', { name: '刷新' }).click()
  await expect(mark(theirs, '点赞')).toHaveText('1')

  await mark(mine, '关注').click()
  await expect(mark(mine, '已关注')).toBeVisible()
  await expect(mark(mine, '已关注')).toHaveCount(0)
  await follow(mark(mine, '林晓峰的主页'))
  await onPage(mine, 'pages/member/user_info')
})

test('exactly one video plays', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '陈雨'), '/#/pages/videoArr/shortVideo')
  const playing = () => page.locator('video').evaluateAll(videos => (videos as HTMLVideoElement[]).map(({ paused }) => !paused))
  await expect.poll(playing).toEqual([true, false])
  await flick(page, 0, -260)
  await expect.poll(playing).toEqual([false, true, false])
  await open(page, '/pages/member/setting')
  await expect.poll(playing).toEqual([false, false, false])
})

test('what is said about a post is counted behind the sheet, answered and taken back', async ({ browser, request }) => {
  const { mine, theirs } = await twoReaders(request, browser)
  await follow(mark(mine, '评论'))
  const sheet = onTop(mine).getByRole('dialog')
  const own = sheet.getByRole('button', { name: '沙发', exact: true })
  await expect(sheet).toContainText('0条评论')
  const say = async (page: Page, text: string) => {
    await onTop(page).getByRole('textbox').fill(text)
    await button(page, '发送').click()
  }
  await say(mine, '  ')
  await hint(mine, '评论内容不可为空')
  await say(mine, '沙发')
  await hint(mine, '评论成功')
  await expect(sheet).toContainText('1条评论')
  await expect(mine.locator('[data-page="pages/dynamics/index"]').getByRole('button', { name: '评论' }).first()).toHaveText('1')

  await open(theirs, '/pages/dynamics/information')
  await expect(onTop(theirs)).toContainText('评论了你：沙发')
  await button(theirs, '回复评论').click()
  // The same words once more, typed while the first ones are on their way, are still to be sent.
  await dev(request, 'fault', { path: '/momentCommentNew/publishComment', mode: 'slow', ms: 1000 })
  await say(theirs, '欢迎')
  await theirs.keyboard.type('欢迎')
  await expect(onTop(theirs).getByRole('textbox')).toHaveValue('欢迎欢迎')
  await hint(theirs, '评论成功')
  await expect(onTop(theirs).getByRole('textbox')).toHaveValue('欢迎')

  await pullDown(mine, own)
  await sheet.getByRole('button', { name: '1条回复' }).click()
  await expect(sheet).toContainText('欢迎')
  await sheet.getByRole('button', { name: '收起' }).click()
  await expect(sheet).not.toContainText('欢迎')
  await own.click({ button: 'right' })
  await mine.getByRole('dialog', { name: '选择' }).getByRole('button', { name: '删除' }).click()
  await expect(sheet).toContainText('0条评论')
  await atRest(mine)
  await pullDown(mine, sheet.getByRole('heading'))
  await onPage(mine, 'pages/dynamics/index')
})

test('an answer stands below the comment that it is for, also when newer ones have come above it', async ({ browser, request }) => {
  const me = await newPerson(request, '陈雨')
  await publish(request, me, '随便聊')
  const page = await appOf(browser, me)
  await follow(tab(page, '动态'))
  await follow(mark(page, '评论'))
  const sheet = onTop(page).getByRole('dialog')
  const thread = (text: string) => sheet.getByRole('listitem').filter({ has: page.getByRole('button', { name: text, exact: true }) })
  const say = async (text: string, count: number) => {
    await onTop(page).getByRole('textbox').fill(text)
    await button(page, '发送').click()
    await expect(sheet).toContainText(`${count}条评论`)
  }
  await say('早来的', 1)
  await expect(thread('早来的')).toBeVisible()
  await say('后来的', 2)
  await expect(thread('后来的')).toBeVisible()
  await thread('早来的').getByRole('button', { name: '早来的', exact: true }).click()
  await say('欢迎', 3)
  await expect(thread('早来的')).toContainText('欢迎')

  await thread('早来的').getByRole('button', { name: '欢迎', exact: true }).click({ button: 'right' })
  await page.getByRole('dialog', { name: '选择' }).getByRole('button', { name: '删除' }).click()
  await expect(sheet).toContainText('2条评论')
  await expect(sheet).not.toContainText('欢迎')
})

test('a post is written for some, found by them, handed on and deleted', async ({ browser, request }) => {
  const [me, friend] = await newFriends(request, '陈雨', '林晓峰')
  const [mine, theirs] = await Promise.all([appOf(browser, me, '/#/pages/dynamics/post'), appOf(browser, friend)])
  await ask(request, me, 'POST', '/message', { uid: friend.user.id, content: '在吗', format: 0 })
  const text = onTop(mine).getByRole('textbox')
  await text.fill('   ')
  await expect(button(mine, '发布')).toBeDisabled()
  await text.fill('只给朋友看')
  await follow(onTop(mine).getByRole('button', { name: /谁可以看/ }))
  await onTop(mine).getByRole('radio', { name: /好友可见/ }).click()
  await follow(button(mine, '完成'))
  await expect(onTop(mine)).toContainText('所有好友可见')
  // Whoever thinks better of choosing some of them hasn't opened the post to everybody.
  await follow(onTop(mine).getByRole('button', { name: /谁可以看/ }))
  await onTop(mine).getByRole('radio', { name: '部分可见', exact: true }).click()
  for (const below of ['pages/dynamics/visible', 'pages/dynamics/post']) {
    await panel(mine, 'back')
    await onPage(mine, below)
  }
  await expect(onTop(mine)).toContainText('所有好友可见')
  await button(mine, '发布').click()
  await expect.poll(async () => (await requestsTo(request, '/momentNew/publishDynamic')).length).toBe(1)

  await follow(tab(theirs, '动态'))
  await onTop(theirs).getByRole('tab', { name: '好友' }).click()
  await expect(post(theirs)).toContainText('只给朋友看')

  await mark(theirs, '转发').click()
  await onPage(theirs, 'pages/dialog/repyList')
  await panel(theirs, 'back')
  await expect(mark(theirs, '转发')).toHaveText('0')
  await mark(theirs, '转发').click()
  await onTop(theirs).getByRole('checkbox', { name: /陈雨/ }).click()
  await button(theirs, '确定(1)').click()
  await hint(theirs, '转发成功')
  await onPage(theirs, 'pages/dynamics/index')
  await expect(mark(theirs, '转发')).toHaveText('1')
  await open(mine, `/pages/dialog/index?id=${friend.user.id}&action=0`)
  await follow(onTop(mine).getByRole('button', { name: '陈雨的动态' }))
  await onPage(mine, 'pages/dynamics/user_dynamics')
  await expect(post(mine)).toContainText('只给朋友看')
  for (const below of ['pages/dialog/index', 'pages/index/index']) {
    await panel(mine, 'back')
    await onPage(mine, below)
  }

  await follow(tab(mine, '动态'))
  await expect(post(mine)).toContainText('只给朋友看')
  await mark(mine, '删除动态').click()
  await expect(mine.getByRole('alertdialog')).toContainText('是否确定删除该动态，删除后无法恢复')
  await mine.getByRole('alertdialog').getByRole('button', { name: '删除动态' }).click()
  await expect(mine.getByText('删除动态成功')).toBeVisible()
  await expect(post(mine)).not.toContainText('只给朋友看')
})

test('pictures with a place, and a video for some, reach those they are meant for', async ({ browser, request, baseURL }) => {
  test.slow()
  const [me, friend, another] = await newFriends(request, '陈雨', '林晓峰', '安娜')
  // Two people on one machine have the app at its two addresses.
  const [mine, theirs, hers] = await Promise.all([appOf(browser, me), appOf(browser, friend, baseURL!.replace('localhost', '127.0.0.1')), appOf(browser, another)])
  const pick = async (name: string, files: string | { name: string, mimeType: string, buffer: Buffer }[]) => {
    const chooser = mine.waitForEvent('filechooser')
    await button(mine, name).click()
    await (await chooser).setFiles(files)
  }
  const published = async () => {
    await button(mine, '发布').click()
    await onPage(mine, 'pages/dynamics/index')
    await expect(mine.getByText('发布动态成功')).toBeVisible()
    await expect(mine.getByText('发布动态成功')).toBeHidden()
  }
  const ofFriends = async (page: Page) => {
    await onTop(page).getByRole('tab', { name: '好友' }).click()
    await button(page, '刷新').click()
    await expect(button(page, '刷新')).toBeEnabled()
  }
  const chooseFriend = async (way: string) => {
    await follow(onTop(mine).getByRole('button', { name: /谁可以看/ }))
    await follow(onTop(mine).getByRole('radio', { name: way, exact: true }))
    await onTop(mine).getByRole('checkbox', { name: /林晓峰/ }).click()
    await follow(onTop(mine).getByRole('button', { name: /^确定/ }))
    await expect(onTop(mine).getByRole('button', { name: /选择朋友/ })).toContainText('林晓峰')
    await follow(button(mine, '完成'))
    await expect(onTop(mine).getByRole('button', { name: /谁可以看/ })).toContainText(way)
  }
  for (const page of [mine, theirs, hers])
    await follow(tab(page, '动态'))

  await test.step('pictures with a place', async () => {
    await follow(button(mine, '发布'))
    const pictures = [await mine.screenshot(), await theirs.screenshot()]
    await pick('上传照片', pictures.map((buffer, at) => ({ name: `${at}.png`, mimeType: 'image/png', buffer })))
    await expect(button(mine, '查看图片2')).toBeVisible()
    await follow(onTop(mine).getByRole('button', { name: /分享位置/ }))
    await onPage(mine, 'pages/map/nearby')
    const place = onTop(mine).locator('.place').first()
    const name = (await place.locator('.name').textContent())!
    await follow(place)
    await expect(onTop(mine).getByRole('button', { name: /分享位置/ })).toContainText(name)
    await published()
    await ofFriends(theirs)
    await expect(post(theirs)).toContainText('1/2')
    await expect.poll(() => post(theirs).locator('img').first().evaluate((picture: HTMLImageElement) => [picture.naturalWidth, new URL(picture.src).hostname])).toEqual([390, '127.0.0.1'])
    // The place brings it into the feed of its city.
    await onTop(theirs).getByRole('tab').nth(1).click()
    await expect(post(theirs)).toContainText('1/2')
    await expect(post(theirs)).toContainText('@陈雨')
  })

  await test.step('a video for one friend', async () => {
    await follow(button(mine, '发布'))
    await pick('上传视频', 'server/seed/videos/sea.mp4')
    await expect(button(mine, '查看视频')).toBeVisible()
    await chooseFriend('部分可见')
    await published()
    await ofFriends(theirs)
    await expect.poll(() => post(theirs).locator('video').first().evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(0)
    await ofFriends(hers)
    await expect(post(hers)).toContainText('1/2')
  })

  await test.step('a text for all but one', async () => {
    await follow(button(mine, '发布'))
    await onTop(mine).getByRole('textbox').fill('惊喜派对')
    await chooseFriend('部分不可见')
    await published()
    await ofFriends(hers)
    await expect(post(hers)).toContainText('惊喜派对')
    await ofFriends(theirs)
    await expect(post(theirs).locator('video')).toHaveCount(1)
    await expect(post(theirs).filter({ hasText: '惊喜派对' })).toHaveCount(0)
  })
})

test('who follows is followed back from the list, and found in it by the remark', async ({ browser, request }) => {
  const [me, friend, another] = await newFriends(request, '陈雨', '林晓峰', '安娜')
  for (const person of [friend, another])
    await ask(request, person, 'POST', '/userAnchorRelation/addUserAnchor', { followUid: me.user.id })
  await ask(request, me, 'POST', '/friend/alias', { uid: friend.user.id, alias: '老同学' })
  const page = await appOf(browser, me)
  await open(page, `/pages/dynamics/parameter_list?uid=${me.user.id}&type=2`)
  await expect(onTop(page)).toContainText('我的粉丝（2人）')
  const search = onTop(page).getByRole('searchbox')
  await search.fill('同学')
  await search.press('Enter')
  await expect(button(page, '回关')).toHaveCount(1)
  await button(page, '回关').click()
  await expect(button(page, '互相关注')).toBeVisible()
  await search.fill('')
  await expect(button(page, '回关')).toHaveCount(1)
  await onTop(page).getByRole('tab', { name: '互关' }).or(button(page, '互关')).first().click()
  await expect(onTop(page)).toContainText('我的互关（1人）')
  await expect(onTop(page)).toContainText('老同学')
})
