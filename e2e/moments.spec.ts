import type { Page } from '@playwright/test'
import type { Person } from './people'
import { Buffer } from 'node:buffer'
import { DAY_MS } from '../src/common/time/time'
import { createFriends, devRequest, expectPage, openApp, openPage, receivedRequests, requestAs, simulatePhoneEvent, tapAndPause } from './people'
import { expect, test } from './test'

const FRIEND_CIRCLE = '/#/pages/album/index'
const albumAddress = ({ user }: Person) => `${FRIEND_CIRCLE}?uid=${user.id}`

const topPage = (page: Page) => page.locator('[data-page]:not([inert])')
const button = (page: Page, name: string | RegExp) => topPage(page).getByRole('button', { name, exact: true })
const moment = (page: Page, text: string) => topPage(page).getByRole('article').filter({ hasText: text })
const createPicture = (name: string, colour: string) => ({ name, mimeType: 'image/svg+xml', buffer: Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><rect width="300" height="200" fill="${colour}"/></svg>`) })

async function writeMoment(page: Page, text: string) {
  await button(page, '发布动态').click()
  await topPage(page).getByPlaceholder('想记录点什么...').fill(text)
}

async function sendComment(page: Page, placeholder: string, ...lines: string[]) {
  const field = topPage(page).getByRole('textbox', { name: placeholder })
  await expect(field).toBeFocused()
  for (const [at, line] of lines.entries()) {
    if (at)
      await page.keyboard.press('Shift+Enter')
    await page.keyboard.insertText(line)
  }
}

test('a moment with pictures and a location reaches friends at once, and so do their comments', async ({ browser, request }) => {
  const [anna, bo, chen] = await createFriends(request, '安娜', '博文', '陈晨')
  const [hers, his, chens] = await Promise.all([openApp(browser, anna, albumAddress(anna)), openApp(browser, bo, FRIEND_CIRCLE), openApp(browser, chen, FRIEND_CIRCLE)])
  await hers.context().grantPermissions(['geolocation'])
  await hers.context().setGeolocation({ latitude: 30.2766, longitude: 120.1506 })
  await expect(topPage(his).getByText('空空如也')).toBeVisible()

  await writeMoment(hers, '早上的湖边\n很安静')
  const chooser = hers.waitForEvent('filechooser')
  await button(hers, '上传图片').click()
  await (await chooser).setFiles(['red', 'green', 'blue', 'gold'].map(colour => createPicture(`${colour}.svg`, colour)))
  await expect(button(hers, /^查看图片/)).toHaveCount(4)
  await button(hers, /^分享位置/).click()
  const place = topPage(hers).locator('.name').first()
  const name = (await place.textContent())!
  await tapAndPause(place)
  await expect(button(hers, /^分享位置/)).toContainText(name)
  await button(hers, '发布').click()

  const own = moment(hers, '早上的湖边')
  await expect(own).toContainText('今天')
  const seen = moment(his, '早上的湖边')
  await expect(seen.getByRole('button', { name: /^查看图片/ })).toHaveCount(4)
  const sent = (await receivedRequests(request, '/moment')).find(({ method, body }) => method === 'POST' && body?.content)!
  expect(sent.body).toMatchObject({ type: 4, addressName: name })

  // A like can be undone without waiting for the first request.
  for (const likes of [0, 1, 0])
    await seen.getByRole('button', { name: `赞 ${likes}` }).click()
  await seen.getByRole('button', { name: '评论 0' }).click()
  await sendComment(his, '评论：安娜', '真好{微笑}', '我也想去')
  await button(his, '发送').click()
  await expect(own.getByRole('button', { name: '赞 1' })).toBeVisible()
  await expect(own.getByAltText('{微笑}')).toBeVisible()
  expect((await own.locator('.typed').innerText()).split('\n')).toHaveLength(2) // eslint-disable-line unicorn/prefer-dom-node-text-content -- as it is drawn

  // Only other people's comments have a reply action.
  await seen.getByRole('button', { name: /^我：/ }).click()
  await expect(topPage(his).getByRole('textbox')).toHaveCount(0)
  await own.getByRole('button', { name: /^博文：/ }).click()
  await sendComment(hers, '回复：博文', '明天一起')
  await button(hers, '发送').click()
  await expect(seen).toContainText('安娜回复我：明天一起')
  await expect(moment(chens, '早上的湖边')).toHaveCount(1)
  // Only the author and the user who gets a reply are notified; others see new comments when they open the moment.
  const { body: { momentId } } = (await receivedRequests(request, '/comment')).find(({ body }) => body?.content === '明天一起')!
  await openPage(chens, `/pages/album/details?id=${momentId}&type=comment`)
  await expect(topPage(chens)).toContainText('明天一起')
  await chens.goBack()
  await expect(moment(chens, '早上的湖边')).toContainText('安娜回复博文：明天一起')

  // A deleted comment with replies stays visible as deleted; a removed like disappears.
  await seen.getByRole('button', { name: '赞 1' }).click()
  await tapAndPause(button(hers, '返回'))
  await expect(own.getByRole('button', { name: '赞 0' })).toBeVisible()
  await own.getByRole('button', { name: '删除评论' }).first().click()
  await hers.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expect(own).toContainText('博文：该评论已删除')
  await expect(seen).toContainText('我：该评论已删除')
  // After midnight, the list knows the new day from the response to any request.
  await devRequest(request, 'clock', { ms: DAY_MS })
  await openPage(hers, '/pages/feedback/list')
  await expect(topPage(hers)).toContainText('还没有反馈')
  await simulatePhoneEvent(hers, 'back')
  await expect(own).not.toContainText('今天')
  await own.getByRole('button', { name: '删除动态' }).click()
  await hers.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expect(own).toHaveCount(0)
  await expect(seen).toHaveCount(0)
})

test('a moment is limited to selected friends, survives a failed upload, and the wallpaper can be changed', async ({ browser, request }) => {
  const [anna, bo, chen] = await createFriends(request, '安娜', '博文', '陈晨')
  const [hers, his] = await Promise.all([openApp(browser, anna, albumAddress(anna)), openApp(browser, bo, FRIEND_CIRCLE)])
  await expect(topPage(his).getByText('空空如也')).toBeVisible()

  await writeMoment(hers, '只给陈晨看')
  await button(hers, /^谁可以看/).click()
  await topPage(hers).getByRole('radio', { name: '部分不可见' }).click()
  await topPage(hers).getByRole('checkbox', { name: '博文' }).click()
  await button(hers, /^确定/).click()
  await expect(button(hers, /选择朋友/)).toContainText('博文')
  await tapAndPause(button(hers, '完成'))

  // If the system ends the app, for example while the camera is open, the text comes back with its audience.
  await hers.reload()
  await button(hers, '发布动态').click()
  await expect(topPage(hers).getByPlaceholder('想记录点什么...')).toHaveValue('只给陈晨看')
  await expect(button(hers, /^谁可以看/)).toContainText('部分不可见')

  // If publishing fails, the text and pictures of the moment are kept.
  const chooser = hers.waitForEvent('filechooser')
  await button(hers, '上传图片').click()
  await (await chooser).setFiles(createPicture('red.svg', 'red'))
  await devRequest(request, 'fault', { path: '/inner/file/upload', mode: 'refuse' })
  await button(hers, '发布').click()
  await expect(hers.getByRole('status').getByText('上传图片失败')).toBeVisible()
  await expect(topPage(hers).getByPlaceholder('想记录点什么...')).toHaveValue('只给陈晨看')
  await button(hers, '发布').click()
  await expect(moment(hers, '只给陈晨看')).toBeVisible()
  const chens = await openApp(browser, chen, FRIEND_CIRCLE)
  await expect(moment(chens, '只给陈晨看')).toBeVisible()
  await expect(moment(his, '只给陈晨看')).toHaveCount(0)

  // Without the server, the stored moments are displayed, and a like reports the missing connection.
  await chens.context().setOffline(true)
  await moment(chens, '只给陈晨看').getByRole('button', { name: '赞 0' }).click()
  await expect(chens.getByRole('status').getByText('网络连接失败，请稍后重试')).toBeVisible()
  await expect(moment(chens, '只给陈晨看').getByRole('button', { name: '赞 0' })).toBeEnabled()
  await chens.context().setOffline(false)
  await devRequest(request, 'fault', { path: '/moment/timeline', mode: 'slow', ms: 40_000 })
  await chens.reload()
  await expect(moment(chens, '只给陈晨看')).toBeVisible()

  const changeWallpaper = async () => {
    await button(hers, '更换景图').click()
    const chooser = hers.waitForEvent('filechooser')
    await hers.getByRole('dialog').getByRole('button', { name: '更换景图' }).click()
    await (await chooser).setFiles(createPicture('sky.svg', 'skyblue'))
    await hers.getByRole('dialog', { name: '裁剪图片' }).getByRole('button', { name: '完成' }).click()
  }
  const wallpaper = topPage(hers).locator('img[src*="moment-wallpaper"]')
  await devRequest(request, 'fault', { path: '/file/upload/signed', mode: 'refuse', message: '空间已满' })
  await changeWallpaper()
  await expect(hers.getByRole('status').getByText('更换景图失败')).toBeVisible()
  const width = () => wallpaper.evaluate(image => (image as HTMLImageElement).naturalWidth)
  expect(await width()).toBe(960)
  await changeWallpaper()
  await expect.poll(width).toBe(720)
})

test('a video gets a cover, a longer one is refused, and notifications are read once', async ({ browser, request }) => {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  const [hers, his] = await Promise.all([openApp(browser, anna, albumAddress(anna)), openApp(browser, bo, FRIEND_CIRCLE)])
  const pick = async (file: string) => {
    const chooser = hers.waitForEvent('filechooser')
    await button(hers, '上传视频').click()
    await (await chooser).setFiles(`e2e/files/${file}`)
  }
  await writeMoment(hers, '看海')
  await pick('301s.webm')
  await expect(hers.getByText('上传视频不能超过300秒！')).toBeVisible()
  await pick('61s.webm')
  await expect(button(hers, '播放视频 01:01')).toBeVisible()
  await button(hers, '发布').click()
  const poster = moment(his, '看海').getByRole('button', { name: '播放视频 01:01' }).locator('img').first()
  await expect.poll(() => poster.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(64)

  await moment(his, '看海').getByRole('button', { name: '赞 0' }).click()
  await expect(moment(his, '看海').getByRole('button', { name: '赞 1' })).toBeVisible()
  await moment(his, '看海').getByRole('button', { name: '评论 0' }).click()
  await sendComment(his, '评论：安娜', '带上我')
  // Text typed while a comment is being sent is kept; the sent text is removed.
  await devRequest(request, 'fault', { path: '/comment', mode: 'slow', ms: 1500 })
  await button(his, '发送').click()
  await his.keyboard.type('几点')
  await expect(his.getByRole('textbox', { name: '评论：安娜' })).toHaveText('带上我几点')
  await expect(his.getByRole('textbox', { name: '评论：安娜' })).toHaveText('几点')
  await his.getByRole('textbox', { name: '评论：安娜' }).fill('')
  await moment(his, '看海').getByRole('button', { name: '评论 1' }).click()
  await expect(his.getByRole('textbox', { name: '评论：安娜' })).toHaveText('')
  // Notifications stay unread if the user leaves without opening them.
  await expect(button(hers, '2条新消息')).toBeVisible()
  await hers.reload()
  await tapAndPause(button(hers, '2条新消息'))
  await expect(topPage(hers).getByRole('article')).toHaveText([/博文.*带上我/, /博文/])
  await tapAndPause(button(hers, '返回'))
  await expect(button(hers, /条新消息/)).toHaveCount(0)

  // A blocked friend no longer sees the user's moments, not even those already loaded.
  await request.fetch(`/friend/blacklist/${bo.user.id}`, { method: 'DELETE', headers: { 'access-token': anna.token } })
  await expect(topPage(his).getByText('空空如也')).toBeVisible()
  await his.reload()
  await expect(topPage(his).getByText('空空如也')).toBeVisible()
})

test('an album shows a post with what belongs to it, and its owner deletes it', async ({ browser, request }) => {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  for (const text of ['山顶', '海边'])
    await requestAs(request, anna, 'POST', '/moment', { type: 3, text, visibleType: 0, metadata: '{}' })
  const [hers, his] = await Promise.all([openApp(browser, anna), openApp(browser, bo)])
  await openPage(his, `/pages/album/friend?uid=${anna.user.id}`)
  await tapAndPause(topPage(his).getByText('山顶'))
  await expectPage(his, 'pages/album/detail')
  await expect(topPage(his).getByText('评论区空空如也，快来抢沙发吧~')).toBeVisible()
  await expect(button(his, '删除动态')).toHaveCount(0)
  await expect(button(his, '下架该动态')).toHaveCount(0)

  await openPage(hers, '/pages/album/friend')
  await topPage(hers).getByRole('tab', { name: '文字' }).click()
  await tapAndPause(topPage(hers).getByText('山顶'))
  await expect(topPage(hers).getByLabel('浏览 1')).toBeVisible()
  await button(hers, '下架该动态').click()
  await expect(hers.getByText('暂未开放')).toBeVisible()
  await button(hers, '删除动态').click()
  await hers.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expectPage(hers, 'pages/album/friend')
  await expect(topPage(hers).getByText('海边')).toBeVisible()
  await expect(topPage(hers).getByText('山顶')).toHaveCount(0)
})

test('when the author of all loaded moments ends the friendship, older ones of other friends are loaded', async ({ browser, request }) => {
  const [anna, bo, chen] = await createFriends(request, '安娜', '博文', '陈晨')
  for (const [author, text] of [[chen, '很久以前'], ...Array.from({ length: 20 }, (_, at) => [bo, `第${at + 1}条`] as const)] as const)
    await requestAs(request, author, 'POST', '/moment', { type: 3, text, metadata: '{}' })
  const hers = await openApp(browser, anna, FRIEND_CIRCLE)
  await expect(moment(hers, '第20条')).toBeVisible()
  await requestAs(request, bo, 'DELETE', `/friend/${anna.user.id}`)
  await expect(moment(hers, '很久以前')).toBeVisible()
})
