import type { APIRequestContext, FileChooser, Page } from '@playwright/test'
import type { Person } from './people'
import { Buffer } from 'node:buffer'
import { appOf, ask, atRest, button, dev, field, follow, hint, newFriends, newPerson, onPage, onTop, open, panel, requestsTo } from './people'
import { expect, test } from './test'

/** Where the panel puts phones that are in Hangzhou: the first merchant stands right there. */
const HANGZHOU = '30.2741,120.1505'
const PIXEL = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')
const pictures = (count: number) => Array.from({ length: count }, (_, at) => ({ name: `${at}.png`, mimeType: 'image/png', buffer: PIXEL }))

/** Somebody of the first world, who has bound an account of the sister platform */
const seeded = (request: APIRequestContext, userId: number): Promise<Person> => dev(request, 'signIn', { userId })

const rows = (page: Page) => onTop(page).locator('.merchant')
const names = (page: Page) => rows(page).locator('.name').allTextContents()

async function pick(page: Page, by: string, files: Parameters<FileChooser['setFiles']>[0]) {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, by).click()])
  await chooser.setFiles(files)
}

/** The list of merchants, seen from where the phone is */
async function openList(page: Page) {
  await panel(page, 'position', { at: HANGZHOU })
  await open(page, '/pages/merchant/offline_merchant')
  await expect(rows(page)).toHaveCount(20)
}

test('merchants stand nearest first, are found by type and name, and nothing is asked after the last', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  await openList(page)
  await expect(rows(page).nth(1).locator('.right')).toHaveText(/^\d+米以内$/)
  const nearest = await names(page)
  await rows(page).last().scrollIntoViewIfNeeded()
  await expect(rows(page)).toHaveCount(40)

  await button(page, '距离优先').click()
  await onTop(page).getByRole('option', { name: '好评优先' }).click()
  await expect(rows(page).first().locator('.score')).toHaveText('5.0分')
  await expect.poll(() => names(page)).not.toEqual(nearest)
  await button(page, '全部').click()
  await onTop(page).getByRole('option', { name: '图书文具' }).click()
  await expect(rows(page).locator('.label').first()).toHaveText('图书文具')

  // What is only typed changes nothing; what was searched for stays.
  await field(page, '请输入线下商户名称').fill('没有这家店')
  await button(page, '图书文具').click()
  await onTop(page).getByRole('option', { name: '全部' }).click()
  await expect(rows(page)).toHaveCount(20)
  const [wanted] = nearest
  await field(page, '请输入线下商户名称').fill(wanted)
  await button(page, '搜索').click()
  await expect.poll(async () => new Set(await names(page))).toEqual(new Set([wanted]))
  const asked = (await requestsTo(request, '/store/storeNearby')).length
  await page.mouse.wheel(0, 3000)
  await atRest(page)
  expect((await requestsTo(request, '/store/storeNearby')).length).toBe(asked)
})

test('who refuses his position sees merchants all the same', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  await panel(page, 'permission', { name: 'position', state: 'refused' })
  await open(page, '/pages/merchant/offline_merchant')
  await expect(rows(page)).toHaveCount(20)
  await expect(rows(page).first().locator('.right')).toHaveText('')
  await open(page, '/pages/merchant/merchant_gps')
  await expect(onTop(page).getByText(/^\d+ 个商户$/).first()).toBeVisible()
})

test('a phone that looks for itself shows merchants meanwhile, and then the nearest first', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  await page.context().grantPermissions(['geolocation'])
  await page.evaluate(() => {
    navigator.geolocation.getCurrentPosition = found => document.addEventListener('found', () =>
      found({ coords: { latitude: 30.2765, longitude: 120.1458 } } as GeolocationPosition))
  })
  await open(page, '/pages/merchant/offline_merchant')
  await expect(rows(page)).toHaveCount(20)
  await expect(rows(page).nth(1).locator('.right')).toHaveText('')
  await page.evaluate(() => document.dispatchEvent(new Event('found')))
  await expect(rows(page).nth(1).locator('.right')).toHaveText(/米以内$/)
})

test('a review with a film is written once, though its answer was lost, and stands first', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  await openList(page)
  await follow(rows(page).nth(1).getByRole('button').first())
  await expect(onTop(page).getByText('1/6')).toBeVisible()
  await expect(onTop(page).getByText(/营业时间: 08:00 - /)).toBeVisible()
  const before = await onTop(page).getByRole('heading', { name: /^评价\(/ }).textContent()

  await follow(button(page, '写评价'))
  await onTop(page).getByRole('radio', { name: '3星' }).click()
  await field(page, '请输入评价内容').fill('A&B 50%#1')
  await pick(page, '上传视频', 'server/seed/videos/sea.mp4')
  await expect(button(page, '删除视频1')).toBeVisible()
  await pick(page, '上传照片', pictures(2))
  await onTop(page).getByRole('checkbox', { name: '匿名评价' }).click()
  await dev(request, 'fault', { path: '/storeEvaluate/addEvaluate', mode: 'lose' })
  await button(page, '发布').click()
  await hint(page, '网络连接失败，请稍后重试')
  await button(page, '发布').click()
  // Nobody knows whose an anonymous review is. A server that has this one already takes no second.
  await expect(page.getByText('刚才那次可能已经成功，要再来一次吗？')).toBeVisible()
  await page.getByRole('button', { name: '再来一次' }).click()
  await hint(page, '评价提交成功')
  await onPage(page, 'pages/merchant/offline_merchant_details')

  const first = onTop(page).locator('article').first()
  await expect(first).toContainText('匿名')
  await expect(first).toContainText('A&B 50%#1')
  await expect(first.getByRole('img', { name: '3星' })).toBeVisible()
  await expect(first.locator('li')).toHaveCount(3)
  const total = Number(/\d+/.exec(before!))
  await expect(onTop(page).getByRole('heading', { name: `评价(${total + 1})` })).toBeVisible()
  // Each file was sent once.
  expect((await requestsTo(request, '/inner/file/upload/evaluate')).length).toBe(4)
  await follow(first.getByRole('button', { name: '播放视频' }))
  await expect(onTop(page).locator('video')).toBeVisible()
})

test('a merchant joins, is refused, tries again, is found by others, and leaves', async ({ browser, request }) => {
  const unbound = await appOf(browser, await newPerson(request, '林夏'))
  await open(unbound, '/pages/merchant/agreement')
  await follow(button(unbound, '同意'))
  await onPage(unbound, 'pages/welfare/kvt_user_box')

  const owner = await seeded(request, 3)
  const page = await appOf(browser, owner)
  await panel(page, 'position', { at: HANGZHOU })
  await open(page, '/pages/merchant/record')
  await follow(button(page, '入驻商户'))
  await follow(button(page, '同意'))
  await button(page, '提交审核').click()
  await expect(onTop(page).getByRole('alert').first()).toHaveText('请填写商户名称')

  await field(page, '请填写商户名称').fill('明远书屋')
  // A small phone ends the app when it opens the camera.
  await page.reload()
  await expect(field(page, '请填写商户名称')).toHaveValue('明远书屋')
  await panel(page, 'position', { at: HANGZHOU })
  await pick(page, '上传商户头像', pictures(1))
  await button(page, '请选择商户类型').click()
  await onTop(page).getByRole('button', { name: '确认' }).click()
  await field(page, '请填写商户电话').fill('057188001234')
  await follow(button(page, '请选择省市区'))
  await expect(onTop(page).getByRole('radio').first()).toBeChecked()
  await button(page, '确认选点').click()
  await expect(onTop(page).getByText(/^浙江省 · 杭州市 · /)).toBeVisible()
  await pick(page, '上传身份证人像面', pictures(1))
  await pick(page, '上传身份证国徽面', pictures(1))
  await field(page, '请输入商户业务介绍和商品介绍').fill('一家安静的小书店，周末有读书会，茶水自取，欢迎带着孩子来坐一个下午。')
  await pick(page, '添加商户图片', pictures(2))
  await button(page, '提交审核').click()
  await expect(onTop(page).getByRole('alert')).toHaveText(['最少选择3张商户图片'])
  await pick(page, '添加商户图片', pictures(1))
  await dev(request, 'fault', { path: '/store/storeEnter', mode: 'lose' })
  await button(page, '提交审核').click()
  await hint(page, '网络连接失败，请稍后重试')
  await button(page, '提交审核').click()
  await hint(page, '审核提交成功')
  await onPage(page, 'pages/index/index')
  await open(page, '/pages/merchant/record')
  await expect(rows(page)).toHaveCount(1)
  await expect(rows(page)).toContainText('审核中')

  const decide = async (auditIdea = '') => {
    const [{ id }] = await dev(request, 'merchants')
    await dev(request, 'merchants', { id, auditIdea })
    return id
  }
  await decide('门头照片不清楚')
  // The list was read before the desk decided.
  await expect(rows(page)).toContainText('审核中')
  await follow(rows(page).getByRole('button').first())
  await expect(onTop(page).getByText('门头照片不清楚')).toBeVisible()
  await follow(button(page, '重新提交'))
  await expect(field(page, '请填写商户名称')).toHaveValue('明远书屋')
  const sent = (await requestsTo(request, '/inner/file/upload/storeOffline')).length
  await button(page, '提交审核').click()
  await hint(page, '审核提交成功')
  await onPage(page, 'pages/merchant/record')
  expect((await requestsTo(request, '/inner/file/upload/storeOffline')).length).toBe(sent)
  const id = await decide()

  const [guest, friend] = await newFriends(request, '苏晴', '安娜')
  const theirs = await appOf(browser, guest)
  await openList(theirs)
  await field(theirs, '请输入线下商户名称').fill('明远')
  await button(theirs, '搜索').click()
  await expect(rows(theirs)).toHaveCount(1)

  // A card in a chat opens the shop, and later says that it has gone.
  const card = { id, storeName: '明远书屋', score: '', openHoursStart: '08:00', openHoursEnd: '20:00', avatarImg: '' }
  await dev(request, 'packet', { userId: guest.user.id, packet: { action: '0', sender: String(friend.user.id), receiver: String(guest.user.id), format: 61, content: JSON.stringify(card), id: '900001' } })
  await open(theirs, `/pages/dialog/index?id=${friend.user.id}&action=0`)
  await follow(onTop(theirs).getByRole('button', { name: /明远书屋/ }))
  await expect(onTop(theirs).getByRole('heading', { name: '明远书屋' })).toBeVisible()

  await open(page, '/pages/merchant/record')
  await button(page, '取消入驻').click()
  await page.getByRole('button', { name: '确认', exact: true }).click()
  await expect(rows(page)).toContainText('重新入驻')
  await follow(button(theirs, '返回'))
  await follow(onTop(theirs).getByRole('button', { name: /明远书屋/ }))
  await expect(onTop(theirs).getByText('该商户已下架')).toBeVisible()
  await ask(request, guest, 'POST', '/store/storeNearby', { storeName: '明远' }).then(({ totalElements }) => expect(totalElements).toBe(0))
})

test('the map opens around the user, leads from the country to a shop and back, and keeps its markers while it moves', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  await panel(page, 'position', { at: HANGZHOU })
  await open(page, '/pages/merchant/merchant_gps')
  const marker = (name: string | RegExp) => onTop(page).locator('.marker').filter({ hasText: name })
  const pins = onTop(page).locator('.marker:has(img[src*=store_pin])')
  await expect.poll(() => pins.count()).toBeGreaterThan(0)
  await atRest(page)
  await button(page, '看全国').click()
  await marker('34 个商户').click()
  await expect(marker(/个商户/)).toHaveCount(9)
  await atRest(page)
  await marker('34 个商户').click()
  await expect.poll(() => pins.count()).toBeGreaterThan(25)
  await atRest(page)

  // A small step of the map leaves what stays in sight where it is.
  await pins.evaluateAll(all => all.forEach(pin => pin.setAttribute('data-stays', '')))
  const box = (await onTop(page).getByRole('application', { name: '地图' }).boundingBox())!
  await page.mouse.move(box.x + 40, box.y + box.height - 60)
  await page.mouse.down()
  await page.mouse.move(box.x + 60, box.y + box.height - 90, { steps: 5 })
  await page.waitForTimeout(200)
  await page.mouse.up()
  await atRest(page)
  expect(await pins.evaluateAll(all => all.filter(pin => !pin.hasAttribute('data-stays')).length)).toBe(0)

  const named = onTop(page).locator('.marker:has(.label)').first()
  const name = await named.locator('.label').textContent()
  await named.click()
  const sheet = onTop(page).getByRole('region', { name: name! })
  await expect(sheet.getByRole('heading', { name: name! })).toBeVisible()
  await expect(sheet.getByRole('heading', { name: /^评价\(\d+\)$/ })).toBeVisible()
  await sheet.getByRole('button', { name: '展开' }).click()
  await panel(page, 'back')
  await expect(sheet.getByRole('button', { name: '展开' })).toBeVisible()
  await atRest(page)
  await page.mouse.move(box.x + 40, box.y + 200)
  await page.mouse.down()
  await page.mouse.move(box.x + 60, box.y + 240, { steps: 5 })
  await page.mouse.up()
  await expect(sheet).toBeHidden()

  await field(page, '请输入线下商户名称').fill('书店')
  await page.keyboard.press('Enter')
  await expect(onTop(page).getByRole('heading', { name: /书店$/ })).toBeVisible()
  await button(page, '看全国').click()
  await expect(marker(/个商户/)).toHaveCount(7)
  await button(page, '回到我的位置').click()
  await expect.poll(() => pins.count()).toBeGreaterThan(0)
})
