import type { APIRequestContext, Browser, Locator, Page } from '@playwright/test'
import type { Buffer } from 'node:buffer'
import type { Person } from './people'
import { button, createFriends, createPerson, devRequest, expectHint, expectPage, openApp, openPage, receivedRequests, requestAs, simulatePhoneEvent, tabButton, tapAndPause, topPage, waitForAnimations } from './people'
import { expect, test } from './test'

const visiblePost = (page: Page) => topPage(page).locator('article:not([inert] *)')
const postButton = (page: Page, name: string) => visiblePost(page).getByRole('button', { name, exact: true })

/** Swipes quickly by `x` and `y` px. */
async function swipe(page: Page, x: number, y: number, from: { x: number, y: number } = { x: 180, y: 450 }) {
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
  requestAs(request, person, 'POST', '/momentNew/publishDynamic', { text, type: 'arr', content: [], visibleType: 0, ...fields })

async function openTwoReaders(request: APIRequestContext, browser: Browser) {
  const [me, other] = await createFriends(request, '陈雨', '林晓峰')
  await publish(request, other, '第一条')
  await publish(request, other, '第二条', { type: 'image', content: ['hills-1', 'sea-2', 'city-3'].map(name => `/file/album/drawn-${name}.png`) })
  const [mine, theirs] = await Promise.all([openApp(browser, me), openApp(browser, other)])
  for (const page of [mine, theirs])
    await tapAndPause(tabButton(page, '动态'))
  return { me, other, mine, theirs }
}

test('vertical swipes change the post, horizontal ones its picture, and only a double tap without movement likes it', async ({ browser, request }) => {
  const { mine, theirs } = await openTwoReaders(request, browser)
  await expect(visiblePost(mine)).toContainText('第二条')
  await swipe(mine, 60, 0)
  await expect(visiblePost(mine)).toContainText('3/3')
  await swipe(mine, -60, 0)
  await expect(visiblePost(mine)).toContainText('1/3')
  await swipe(mine, 0, 300)
  await expect(visiblePost(mine)).toContainText('第二条')

  await postButton(mine, '点赞').click()
  await expect(postButton(mine, '点赞')).toHaveText('1')
  const heart = (await postButton(mine, '点赞').boundingBox())!
  await swipe(mine, 0, -260, { x: heart.x + 20, y: heart.y + 20 })
  await expect(visiblePost(mine)).toContainText('第一条')
  await expect(postButton(mine, '点赞')).toHaveText('0')
  await swipe(mine, 0, 260)
  await expect(postButton(mine, '点赞')).toHaveText('1')
  await topPage(theirs).getByRole('button', { name: '刷新' }).click()
  await expect(postButton(theirs, '点赞')).toHaveText('1')

  await postButton(mine, '关注').click()
  await expect(postButton(mine, '已关注')).toBeVisible()
  await expect(postButton(mine, '已关注')).toHaveCount(0)
  await tapAndPause(postButton(mine, '林晓峰的主页'))
  await expectPage(mine, 'pages/member/user_info')
})

test('exactly one video plays at a time', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '陈雨'), '/#/pages/videoArr/shortVideo')
  const playing = () => page.locator('video').evaluateAll(videos => (videos as HTMLVideoElement[]).map(({ paused }) => !paused))
  await expect.poll(playing).toEqual([true, false])
  await swipe(page, 0, -260)
  await expect.poll(playing).toEqual([false, true, false])
  await openPage(page, '/pages/member/setting')
  await expect.poll(playing).toEqual([false, false, false])
})

test('comments on a post update its count, and can be answered and deleted', async ({ browser, request }) => {
  const { mine, theirs } = await openTwoReaders(request, browser)
  await tapAndPause(postButton(mine, '评论'))
  const sheet = topPage(mine).getByRole('dialog')
  const own = sheet.getByRole('button', { name: '沙发', exact: true })
  await expect(sheet).toContainText('0条评论')
  const say = async (page: Page, text: string) => {
    await topPage(page).getByRole('textbox').fill(text)
    await button(page, '发送').click()
  }
  await say(mine, '  ')
  await expectHint(mine, '评论内容不可为空')
  await say(mine, '沙发')
  await expectHint(mine, '评论成功')
  await expect(sheet).toContainText('1条评论')
  await expect(mine.locator('[data-page="pages/dynamics/index"]').getByRole('button', { name: '评论' }).first()).toHaveText('1')

  await openPage(theirs, '/pages/dynamics/information')
  await expect(topPage(theirs)).toContainText('评论了你：沙发')
  await button(theirs, '回复评论').click()
  // The same text, typed again while the first comment is being sent, must be sent as a second comment.
  await devRequest(request, 'fault', { path: '/momentCommentNew/publishComment', mode: 'slow', ms: 1000 })
  await say(theirs, '欢迎')
  await theirs.keyboard.type('欢迎')
  await expect(topPage(theirs).getByRole('textbox')).toHaveValue('欢迎欢迎')
  await expectHint(theirs, '评论成功')
  await expect(topPage(theirs).getByRole('textbox')).toHaveValue('欢迎')

  await pullDown(mine, own)
  await sheet.getByRole('button', { name: '1条回复' }).click()
  await expect(sheet).toContainText('欢迎')
  await sheet.getByRole('button', { name: '收起' }).click()
  await expect(sheet).not.toContainText('欢迎')
  await own.click({ button: 'right' })
  await mine.getByRole('dialog', { name: '选择' }).getByRole('button', { name: '删除' }).click()
  await expect(sheet).toContainText('0条评论')
  await waitForAnimations(mine)
  await pullDown(mine, sheet.getByRole('heading'))
  await expectPage(mine, 'pages/dynamics/index')
})

test('a reply appears below its comment, even after newer comments have been added above', async ({ browser, request }) => {
  const me = await createPerson(request, '陈雨')
  await publish(request, me, '随便聊')
  const page = await openApp(browser, me)
  await tapAndPause(tabButton(page, '动态'))
  await tapAndPause(postButton(page, '评论'))
  const sheet = topPage(page).getByRole('dialog')
  const thread = (text: string) => sheet.getByRole('listitem').filter({ has: page.getByRole('button', { name: text, exact: true }) })
  const say = async (text: string, count: number) => {
    await topPage(page).getByRole('textbox').fill(text)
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

test('a post for selected friends is visible to them, can be forwarded and deleted', async ({ browser, request }) => {
  const [me, friend] = await createFriends(request, '陈雨', '林晓峰')
  const [mine, theirs] = await Promise.all([openApp(browser, me, '/#/pages/dynamics/post'), openApp(browser, friend)])
  await requestAs(request, me, 'POST', '/message', { uid: friend.user.id, content: '在吗', format: 0 })
  const text = topPage(mine).getByRole('textbox')
  await text.fill('   ')
  await expect(button(mine, '发布')).toBeDisabled()
  await text.fill('只给朋友看')
  await tapAndPause(topPage(mine).getByRole('button', { name: /谁可以看/ }))
  await topPage(mine).getByRole('radio', { name: /好友可见/ }).click()
  await tapAndPause(button(mine, '完成'))
  await expect(topPage(mine)).toContainText('所有好友可见')
  // Leaving the selection of friends must not make the post public.
  await tapAndPause(topPage(mine).getByRole('button', { name: /谁可以看/ }))
  await topPage(mine).getByRole('radio', { name: '部分可见', exact: true }).click()
  for (const below of ['pages/dynamics/visible', 'pages/dynamics/post']) {
    await simulatePhoneEvent(mine, 'back')
    await expectPage(mine, below)
  }
  await expect(topPage(mine)).toContainText('所有好友可见')
  await button(mine, '发布').click()
  await expect.poll(async () => (await receivedRequests(request, '/momentNew/publishDynamic')).length).toBe(1)

  await tapAndPause(tabButton(theirs, '动态'))
  await topPage(theirs).getByRole('tab', { name: '好友' }).click()
  await expect(visiblePost(theirs)).toContainText('只给朋友看')

  await postButton(theirs, '转发').click()
  await expectPage(theirs, 'pages/dialog/repyList')
  await simulatePhoneEvent(theirs, 'back')
  await expect(postButton(theirs, '转发')).toHaveText('0')
  await postButton(theirs, '转发').click()
  await topPage(theirs).getByRole('checkbox', { name: /陈雨/ }).click()
  await button(theirs, '确定(1)').click()
  await expectHint(theirs, '转发成功')
  await expectPage(theirs, 'pages/dynamics/index')
  await expect(postButton(theirs, '转发')).toHaveText('1')
  await openPage(mine, `/pages/dialog/index?id=${friend.user.id}&action=0`)
  await tapAndPause(topPage(mine).getByRole('button', { name: '陈雨的动态' }))
  await expectPage(mine, 'pages/dynamics/user_dynamics')
  await expect(visiblePost(mine)).toContainText('只给朋友看')
  for (const below of ['pages/dialog/index', 'pages/index/index']) {
    await simulatePhoneEvent(mine, 'back')
    await expectPage(mine, below)
  }

  await tapAndPause(tabButton(mine, '动态'))
  await expect(visiblePost(mine)).toContainText('只给朋友看')
  await postButton(mine, '删除动态').click()
  await expect(mine.getByRole('alertdialog')).toContainText('是否确定删除该动态，删除后无法恢复')
  await mine.getByRole('alertdialog').getByRole('button', { name: '删除动态' }).click()
  await expect(mine.getByText('删除动态成功')).toBeVisible()
  await expect(visiblePost(mine)).not.toContainText('只给朋友看')
})

test('pictures with a location, and a video for some friends, are visible only to the right people', async ({ browser, request, baseURL }) => {
  test.slow()
  const [me, friend, another] = await createFriends(request, '陈雨', '林晓峰', '安娜')
  // One friend opens the app at the server's second address, where pictures uploaded at the first must load, too.
  const [mine, theirs, hers] = await Promise.all([openApp(browser, me), openApp(browser, friend, baseURL!.replace('localhost', '127.0.0.1')), openApp(browser, another)])
  const pick = async (name: string, files: string | { name: string, mimeType: string, buffer: Buffer }[]) => {
    const chooser = mine.waitForEvent('filechooser')
    await button(mine, name).click()
    await (await chooser).setFiles(files)
  }
  const published = async () => {
    await button(mine, '发布').click()
    await expectPage(mine, 'pages/dynamics/index')
    await expect(mine.getByText('发布动态成功')).toBeVisible()
    await expect(mine.getByText('发布动态成功')).toBeHidden()
  }
  const ofFriends = async (page: Page) => {
    await topPage(page).getByRole('tab', { name: '好友' }).click()
    await button(page, '刷新').click()
    await expect(button(page, '刷新')).toBeEnabled()
  }
  const chooseFriend = async (way: string) => {
    await tapAndPause(topPage(mine).getByRole('button', { name: /谁可以看/ }))
    await tapAndPause(topPage(mine).getByRole('radio', { name: way, exact: true }))
    await topPage(mine).getByRole('checkbox', { name: /林晓峰/ }).click()
    await tapAndPause(topPage(mine).getByRole('button', { name: /^确定/ }))
    await expect(topPage(mine).getByRole('button', { name: /选择朋友/ })).toContainText('林晓峰')
    await tapAndPause(button(mine, '完成'))
    await expect(topPage(mine).getByRole('button', { name: /谁可以看/ })).toContainText(way)
  }
  for (const page of [mine, theirs, hers])
    await tapAndPause(tabButton(page, '动态'))

  await test.step('pictures with a location', async () => {
    await tapAndPause(button(mine, '发布'))
    const pictures = [await mine.screenshot(), await theirs.screenshot()]
    await pick('上传照片', pictures.map((buffer, at) => ({ name: `${at}.png`, mimeType: 'image/png', buffer })))
    await expect(button(mine, '查看图片2')).toBeVisible()
    await tapAndPause(topPage(mine).getByRole('button', { name: /分享位置/ }))
    await expectPage(mine, 'pages/map/nearby')
    const place = topPage(mine).locator('.place').first()
    const name = (await place.locator('.name').textContent())!
    await tapAndPause(place)
    await expect(topPage(mine).getByRole('button', { name: /分享位置/ })).toContainText(name)
    await published()
    await ofFriends(theirs)
    await expect(visiblePost(theirs)).toContainText('1/2')
    await expect.poll(() => visiblePost(theirs).locator('img').first().evaluate((picture: HTMLImageElement) => [picture.naturalWidth, new URL(picture.src).hostname])).toEqual([390, '127.0.0.1'])
    // Posts with a location appear in the feed of that city.
    await topPage(theirs).getByRole('tab').nth(1).click()
    await expect(visiblePost(theirs)).toContainText('1/2')
    await expect(visiblePost(theirs)).toContainText('@陈雨')
  })

  await test.step('a video for one friend', async () => {
    await tapAndPause(button(mine, '发布'))
    await pick('上传视频', 'server/seed/videos/sea.mp4')
    await expect(button(mine, '查看视频')).toBeVisible()
    await chooseFriend('部分可见')
    await published()
    await ofFriends(theirs)
    await expect.poll(() => visiblePost(theirs).locator('video').first().evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(0)
    await ofFriends(hers)
    await expect(visiblePost(hers)).toContainText('1/2')
  })

  await test.step('a text hidden from one friend', async () => {
    await tapAndPause(button(mine, '发布'))
    await topPage(mine).getByRole('textbox').fill('惊喜派对')
    await chooseFriend('部分不可见')
    await published()
    await ofFriends(hers)
    await expect(visiblePost(hers)).toContainText('惊喜派对')
    await ofFriends(theirs)
    await expect(visiblePost(theirs).locator('video')).toHaveCount(1)
    await expect(visiblePost(theirs).filter({ hasText: '惊喜派对' })).toHaveCount(0)
  })
})

test('a follower is followed back from the list, and found in it by remark', async ({ browser, request }) => {
  const [me, friend, another] = await createFriends(request, '陈雨', '林晓峰', '安娜')
  for (const person of [friend, another])
    await requestAs(request, person, 'POST', '/userAnchorRelation/addUserAnchor', { followUid: me.user.id })
  await requestAs(request, me, 'POST', '/friend/alias', { uid: friend.user.id, alias: '老同学' })
  const page = await openApp(browser, me)
  await openPage(page, `/pages/dynamics/parameter_list?uid=${me.user.id}&type=2`)
  await expect(topPage(page)).toContainText('我的粉丝（2人）')
  const search = topPage(page).getByRole('searchbox')
  await search.fill('同学')
  await search.press('Enter')
  await expect(button(page, '回关')).toHaveCount(1)
  await button(page, '回关').click()
  await expect(button(page, '互相关注')).toBeVisible()
  await search.fill('')
  await expect(button(page, '回关')).toHaveCount(1)
  await topPage(page).getByRole('tab', { name: '互关' }).or(button(page, '互关')).first().click()
  await expect(topPage(page)).toContainText('我的互关（1人）')
  await expect(topPage(page)).toContainText('老同学')
})
