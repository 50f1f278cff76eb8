import type { Page } from '@playwright/test'
import type { Person } from './people'
import { Buffer } from 'node:buffer'
import { appOf, ask, dev, follow, newFriends, onPage, open, requestsTo } from './people'
import { expect, test } from './test'

const CIRCLE = '/#/pages/album/index'
const albumOf = ({ user }: Person) => `${CIRCLE}?uid=${user.id}`

const onTop = (page: Page) => page.locator('[data-page]:not([inert])')
const button = (page: Page, name: string | RegExp) => onTop(page).getByRole('button', { name, exact: true })
const moment = (page: Page, text: string) => onTop(page).getByRole('article').filter({ hasText: text })
const picture = (name: string, colour: string) => ({ name, mimeType: 'image/svg+xml', buffer: Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><rect width="300" height="200" fill="${colour}"/></svg>`) })

async function write(page: Page, text: string) {
  await button(page, '发布动态').click()
  await onTop(page).getByPlaceholder('想记录点什么...').fill(text)
}

async function answer(page: Page, placeholder: string, ...lines: string[]) {
  const field = onTop(page).getByRole('textbox', { name: placeholder })
  await expect(field).toBeFocused()
  for (const [at, line] of lines.entries()) {
    if (at)
      await page.keyboard.press('Shift+Enter')
    await page.keyboard.insertText(line)
  }
}

test('a moment with pictures and a place reaches friends at once, and so does what they say to it', async ({ browser, request }) => {
  const [anna, bo, chen] = await newFriends(request, '安娜', '博文', '陈晨')
  const [hers, his, chens] = await Promise.all([appOf(browser, anna, albumOf(anna)), appOf(browser, bo, CIRCLE), appOf(browser, chen, CIRCLE)])
  await hers.context().grantPermissions(['geolocation'])
  await hers.context().setGeolocation({ latitude: 30.2766, longitude: 120.1506 })
  await expect(onTop(his).getByText('空空如也')).toBeVisible()

  await write(hers, '早上的湖边\n很安静')
  const chooser = hers.waitForEvent('filechooser')
  await button(hers, '上传图片').click()
  await (await chooser).setFiles(['red', 'green', 'blue', 'gold'].map(colour => picture(`${colour}.svg`, colour)))
  await expect(button(hers, /^查看图片/)).toHaveCount(4)
  await button(hers, /^分享位置/).click()
  const place = onTop(hers).locator('.name').first()
  const name = (await place.textContent())!
  await follow(place)
  await expect(button(hers, /^分享位置/)).toContainText(name)
  await button(hers, '发布').click()

  const own = moment(hers, '早上的湖边')
  await expect(own).toContainText('今天')
  const seen = moment(his, '早上的湖边')
  await expect(seen.getByRole('button', { name: /^查看图片/ })).toHaveCount(4)
  const sent = (await requestsTo(request, '/moment')).find(({ method, body }) => method === 'POST' && body?.content)!
  expect(sent.body).toMatchObject({ type: 4, addressName: name })

  // Who thinks better of it needn't wait.
  for (const likes of [0, 1, 0])
    await seen.getByRole('button', { name: `赞 ${likes}` }).click()
  await seen.getByRole('button', { name: '评论 0' }).click()
  await answer(his, '评论：安娜', '真好{微笑}', '我也想去')
  await button(his, '发送').click()
  await expect(own.getByRole('button', { name: '赞 1' })).toBeVisible()
  await expect(own.getByAltText('{微笑}')).toBeVisible()
  expect((await own.locator('.typed').innerText()).split('\n')).toHaveLength(2) // eslint-disable-line unicorn/prefer-dom-node-text-content -- as it is drawn

  // One's own sentence has no answer; another's has.
  await seen.getByRole('button', { name: /^我：/ }).click()
  await expect(onTop(his).getByRole('textbox')).toHaveCount(0)
  await own.getByRole('button', { name: /^博文：/ }).click()
  await answer(hers, '回复：博文', '明天一起')
  await button(hers, '发送').click()
  await expect(seen).toContainText('安娜回复我：明天一起')
  await expect(moment(chens, '早上的湖边')).toHaveCount(1)
  // Nothing tells the others what is said: whoever opens the moment asks for it.
  const { body: { momentId } } = (await requestsTo(request, '/comment')).find(({ body }) => body?.content === '明天一起')!
  await open(chens, `/pages/album/details?id=${momentId}&type=comment`)
  await expect(onTop(chens)).toContainText('明天一起')
  await chens.goBack()
  await expect(moment(chens, '早上的湖边')).toContainText('安娜回复博文：明天一起')

  // A comment that was answered leaves its place, and a like leaves none.
  await seen.getByRole('button', { name: '赞 1' }).click()
  await follow(button(hers, '返回'))
  await expect(own.getByRole('button', { name: '赞 0' })).toBeVisible()
  await own.getByRole('button', { name: '删除评论' }).first().click()
  await hers.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expect(own).toContainText('博文：该评论已删除')
  await expect(seen).toContainText('我：该评论已删除')
  await own.getByRole('button', { name: '删除动态' }).click()
  await hers.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expect(own).toHaveCount(0)
  await expect(seen).toHaveCount(0)
})

test('a choice of friends, a refused upload and a chosen wallpaper', async ({ browser, request }) => {
  const [anna, bo, chen] = await newFriends(request, '安娜', '博文', '陈晨')
  const [hers, his] = await Promise.all([appOf(browser, anna, albumOf(anna)), appOf(browser, bo, CIRCLE)])
  await expect(onTop(his).getByText('空空如也')).toBeVisible()

  await write(hers, '只给陈晨看')
  await button(hers, /^谁可以看/).click()
  await onTop(hers).getByRole('radio', { name: '部分可见' }).click()
  await onTop(hers).getByRole('checkbox', { name: '陈晨' }).click()
  await button(hers, /^确定/).click()
  await expect(button(hers, /选择朋友/)).toContainText('陈晨')
  await follow(button(hers, '完成'))

  // The words and the pictures are still there after a failure.
  const chooser = hers.waitForEvent('filechooser')
  await button(hers, '上传图片').click()
  await (await chooser).setFiles(picture('red.svg', 'red'))
  await dev(request, 'fault', { path: '/inner/file/upload', mode: 'refuse' })
  await button(hers, '发布').click()
  await expect(hers.getByRole('status').getByText('上传图片失败')).toBeVisible()
  await expect(onTop(hers).getByPlaceholder('想记录点什么...')).toHaveValue('只给陈晨看')
  await button(hers, '发布').click()
  await expect(moment(hers, '只给陈晨看')).toBeVisible()
  const chens = await appOf(browser, chen, CIRCLE)
  await expect(moment(chens, '只给陈晨看')).toBeVisible()
  await expect(moment(his, '只给陈晨看')).toHaveCount(0)

  // What was seen last stands without a connection, and what needs the server says so.
  await chens.context().setOffline(true)
  await moment(chens, '只给陈晨看').getByRole('button', { name: '赞 0' }).click()
  await expect(chens.getByRole('status').getByText('网络连接失败，请稍后重试')).toBeVisible()
  await expect(moment(chens, '只给陈晨看').getByRole('button', { name: '赞 0' })).toBeEnabled()
  await chens.context().setOffline(false)
  await dev(request, 'fault', { path: '/moment/timeline', mode: 'slow', ms: 40_000 })
  await chens.reload()
  await expect(moment(chens, '只给陈晨看')).toBeVisible()

  const changeWallpaper = async () => {
    await button(hers, '更换景图').click()
    const chooser = hers.waitForEvent('filechooser')
    await hers.getByRole('dialog').getByRole('button', { name: '更换景图' }).click()
    await (await chooser).setFiles(picture('sky.svg', 'skyblue'))
    await hers.getByRole('dialog', { name: '裁剪图片' }).getByRole('button', { name: '完成' }).click()
  }
  const wallpaper = onTop(hers).locator('img[src*="moment-wallpaper"]')
  await dev(request, 'fault', { path: '/file/upload/signed', mode: 'refuse', message: '空间已满' })
  await changeWallpaper()
  await expect(hers.getByRole('status').getByText('更换景图失败')).toBeVisible()
  const width = () => wallpaper.evaluate(image => (image as HTMLImageElement).naturalWidth)
  expect(await width()).toBe(960)
  await changeWallpaper()
  await expect.poll(width).toBe(720)
})

test('a video gets its frame, one that is too long is refused, and notices are read once', async ({ browser, request }) => {
  const [anna, bo] = await newFriends(request, '安娜', '博文')
  const [hers, his] = await Promise.all([appOf(browser, anna, albumOf(anna)), appOf(browser, bo, CIRCLE)])
  const pick = async (file: string) => {
    const chooser = hers.waitForEvent('filechooser')
    await button(hers, '上传视频').click()
    await (await chooser).setFiles(`e2e/files/${file}`)
  }
  await write(hers, '看海')
  await pick('301s.webm')
  await expect(hers.getByText('上传视频不能超过300秒！')).toBeVisible()
  await pick('61s.webm')
  await expect(button(hers, '播放视频 01:01')).toBeVisible()
  await button(hers, '发布').click()
  const poster = moment(his, '看海').getByRole('button', { name: '播放视频 01:01' }).locator('img').first()
  await expect.poll(() => poster.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(64)

  await moment(his, '看海').getByRole('button', { name: '赞 0' }).click()
  await moment(his, '看海').getByRole('button', { name: '评论 0' }).click()
  await answer(his, '评论：安娜', '带上我')
  // What is typed while it is on its way stays, and nothing of what has been sent.
  await dev(request, 'fault', { path: '/comment', mode: 'slow', ms: 1500 })
  await button(his, '发送').click()
  await his.keyboard.type('几点')
  await expect(his.getByRole('textbox', { name: '评论：安娜' })).toHaveText('带上我几点')
  await expect(his.getByRole('textbox', { name: '评论：安娜' })).toHaveText('几点')
  await his.getByRole('textbox', { name: '评论：安娜' }).fill('')
  await moment(his, '看海').getByRole('button', { name: '评论 1' }).click()
  await expect(his.getByRole('textbox', { name: '评论：安娜' })).toHaveText('')
  // Whoever leaves without reading finds them later.
  await expect(button(hers, '2条新消息')).toBeVisible()
  await hers.reload()
  await follow(button(hers, '2条新消息'))
  await expect(onTop(hers).getByRole('article')).toHaveText([/博文.*带上我/, /博文/])
  await follow(button(hers, '返回'))
  await expect(button(hers, /条新消息/)).toHaveCount(0)

  // Nobody who has been sent away reads on.
  await request.fetch(`/friend/blacklist/${bo.user.id}`, { method: 'DELETE', headers: { 'access-token': anna.token } })
  await expect(onTop(his).getByText('空空如也')).toBeVisible()
  await his.reload()
  await expect(onTop(his).getByText('空空如也')).toBeVisible()
})

test('an album shows a post with what belongs to it, and its owner deletes it', async ({ browser, request }) => {
  const [anna, bo] = await newFriends(request, '安娜', '博文')
  for (const text of ['山顶', '海边'])
    await ask(request, anna, 'POST', '/moment', { type: 3, text, visibleType: 0, metadata: '{}' })
  const [hers, his] = await Promise.all([appOf(browser, anna), appOf(browser, bo)])
  await open(his, `/pages/album/friend?uid=${anna.user.id}`)
  await follow(onTop(his).getByText('山顶'))
  await onPage(his, 'pages/album/detail')
  await expect(onTop(his).getByText('评论区空空如也，快来抢沙发吧~')).toBeVisible()
  await expect(button(his, '删除动态')).toHaveCount(0)
  await expect(button(his, '下架该动态')).toHaveCount(0)

  await open(hers, '/pages/album/friend')
  await onTop(hers).getByRole('tab', { name: '文字' }).click()
  await follow(onTop(hers).getByText('山顶'))
  await expect(onTop(hers).getByLabel('浏览 1')).toBeVisible()
  await button(hers, '下架该动态').click()
  await expect(hers.getByText('暂未开放')).toBeVisible()
  await button(hers, '删除动态').click()
  await hers.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await onPage(hers, 'pages/album/friend')
  await expect(onTop(hers).getByText('海边')).toBeVisible()
  await expect(onTop(hers).getByText('山顶')).toHaveCount(0)
})
