/*
 * Tests the pages for merchants in a browser: the list with its sorting and search, reviews, the
 * application of a merchant from form to departure, and the map. The simulated phone reports a
 * position or a refused permission before a page opens, because the page uses it while loading.
 * Development requests stand in for what users can't do, such as deciding an application or losing
 * a response, and the recorded requests show whether something was sent too often. Several
 * expected numbers, such as 34 merchants in a group, come from the test data and change with it.
 */
import type { APIRequestContext, FileChooser, Page } from '@playwright/test'
import type { Person } from './people'
import { Buffer } from 'node:buffer'
import { button, createFriends, createPerson, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, receivedRequests, requestAs, simulatePhoneEvent, tapAndPause, topPage, waitForAnimations } from './people'
import { expect, test } from './test'

/** The position that the simulated phone reports: the first merchant in Hangzhou */
const HANGZHOU = '30.2741,120.1505'
const PIXEL = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')
/**
 * The pictures differ only in name: a count of 2 gives `0.png` and `1.png` with the same bytes.
 */
const createPictures = (count: number) => Array.from({ length: count }, (_, at) => ({ name: `${at}.png`, mimeType: 'image/png', buffer: PIXEL }))

/** A user of the test data with a linked Quorvel account */
const signInSeeded = (request: APIRequestContext, userId: number): Promise<Person> => devRequest(request, 'signIn', { userId })

const merchantRows = (page: Page) => topPage(page).locator('.merchant')
/**
 * Doesn't wait for rows: it returns an empty list while nothing is loaded. Callers wait for a
 * number of rows first or poll.
 */
const merchantNames = (page: Page) => merchantRows(page).locator('.name').allTextContents()

/**
 * Starts waiting for the chooser before tapping the button named `by`, since the event isn't
 * repeated for a late listener.
 */
async function pickFiles(page: Page, by: string, files: Parameters<FileChooser['setFiles']>[0]) {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, by).click()])
  await chooser.setFiles(files)
}

/** Opens the list of merchants, with the phone in Hangzhou */
async function openList(page: Page) {
  await simulatePhoneEvent(page, 'position', { at: HANGZHOU })
  await openPage(page, '/pages/merchant/offline_merchant')
  // Twenty rows are one page of results, so callers continue with a loaded list.
  await expect(merchantRows(page)).toHaveCount(20)
}

test('merchants are sorted by distance, filtered by type and name, and nothing is requested after the last page', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await openList(page)
  // The simulated phone stands exactly at the first merchant, so the second row is the first with
  // a real distance.
  await expect(merchantRows(page).nth(1).locator('.right')).toHaveText(/^\d+米以内$/)
  const nearest = await merchantNames(page)
  // Reaching the end of the list loads the next page, which is appended: 20 rows become 40.
  await merchantRows(page).last().scrollIntoViewIfNeeded()
  await expect(merchantRows(page)).toHaveCount(40)

  await button(page, '距离优先').click()
  await topPage(page).getByRole('option', { name: '好评优先' }).click()
  await expect(merchantRows(page).first().locator('.score')).toHaveText('5.0分')
  // The old rows may remain until the answer arrives, so the names are polled until they differ
  // from the order by distance.
  await expect.poll(() => merchantNames(page)).not.toEqual(nearest)
  await button(page, '全部').click()
  await topPage(page).getByRole('option', { name: '图书文具' }).click()
  await expect(merchantRows(page).locator('.label').first()).toHaveText('图书文具')

  // Typing doesn't change the list before the search button is tapped.
  await fieldByPlaceholder(page, '请输入线下商户名称').fill('没有这家店')
  // Choosing a type reloads the list. If that request used the text just typed, there would be no
  // rows instead of 20.
  await button(page, '图书文具').click()
  await topPage(page).getByRole('option', { name: '全部' }).click()
  await expect(merchantRows(page)).toHaveCount(20)
  const [wanted] = nearest
  await fieldByPlaceholder(page, '请输入线下商户名称').fill(wanted)
  await button(page, '搜索').click()
  // Several merchants may share the name, so the names are compared as a set. An empty list
  // doesn't pass, because its set is empty too.
  await expect.poll(async () => new Set(await merchantNames(page))).toEqual(new Set([wanted]))
  // The search has few results, so the end of the list is already loaded. Scrolling down from here
  // must leave this count unchanged.
  const asked = (await receivedRequests(request, '/store/storeNearby')).length
  await page.mouse.wheel(0, 3000)
  await waitForAnimations(page)
  expect((await receivedRequests(request, '/store/storeNearby')).length).toBe(asked)
})

test('merchants are displayed without permission for the position', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await simulatePhoneEvent(page, 'permission', { name: 'position', state: 'refused' })
  await openPage(page, '/pages/merchant/offline_merchant')
  await expect(merchantRows(page)).toHaveCount(20)
  // Without a position there is no distance to state, but the row itself must still appear. The
  // map, opened next, has to manage without it as well.
  await expect(merchantRows(page).first().locator('.right')).toHaveText('')
  await openPage(page, '/pages/merchant/merchant_gps')
  await expect(topPage(page).getByText(/^\d+ 个商户$/).first()).toBeVisible()
})

test('merchants are displayed while the position is being determined, and then sorted by distance', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await page.context().grantPermissions(['geolocation'])
  // Replaces the browser's function so that the position arrives only when the test dispatches
  // `found`. This has to happen before the list opens, and it lasts only until the document is
  // reloaded.
  await page.evaluate(() => {
    navigator.geolocation.getCurrentPosition = found => document.addEventListener('found', () =>
      found({ coords: { latitude: 30.2765, longitude: 120.1458 } } as GeolocationPosition))
  })
  await openPage(page, '/pages/merchant/offline_merchant')
  await expect(merchantRows(page)).toHaveCount(20)
  // The list is complete but has no distances yet, which proves that it didn't wait for the
  // position.
  await expect(merchantRows(page).nth(1).locator('.right')).toHaveText('')
  await page.evaluate(() => document.dispatchEvent(new Event('found')))
  await expect(merchantRows(page).nth(1).locator('.right')).toHaveText(/米以内$/)
})

test('a review with a video is published once even if the response is lost, and is displayed first', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await openList(page)
  await tapAndPause(merchantRows(page).nth(1).getByRole('button').first())
  await expect(topPage(page).getByText('1/6')).toBeVisible()
  await expect(topPage(page).getByText(/营业时间: 08:00 - /)).toBeVisible()
  // The heading contains the number of reviews, which is read now to be compared after publishing.
  const before = await topPage(page).getByRole('heading', { name: /^评价\(/ }).textContent()

  await tapAndPause(button(page, '写评价'))
  await topPage(page).getByRole('radio', { name: '3星' }).click()
  // The characters &, % and # have a meaning in addresses and form data, so the text only arrives
  // intact if it is encoded properly.
  await fieldByPlaceholder(page, '请输入评价内容').fill('A&B 50%#1')
  await pickFiles(page, '上传视频', 'server/seed/videos/sea.mp4')
  await expect(button(page, '删除视频1')).toBeVisible()
  await pickFiles(page, '上传照片', createPictures(2))
  await topPage(page).getByRole('checkbox', { name: '匿名评价' }).click()
  // The server carries out the request, but its answer never arrives. To the app, this looks like
  // a failed connection, although the review already exists.
  await devRequest(request, 'fault', { path: '/storeEvaluate/addEvaluate', mode: 'lose' })
  await button(page, '发布').click()
  await expectHint(page, '网络连接失败，请稍后重试')
  await button(page, '发布').click()
  // Anonymous reviews can't be matched to the user, so the app has to ask before sending again. The server ignores the
  // duplicate.
  await expect(page.getByText('刚才那次可能已经成功，要再来一次吗？')).toBeVisible()
  await page.getByRole('button', { name: '再来一次' }).click()
  await expectHint(page, '评价提交成功')
  await expectPage(page, 'pages/merchant/offline_merchant_details')

  const first = topPage(page).locator('article').first()
  await expect(first).toContainText('匿名')
  await expect(first).toContainText('A&B 50%#1')
  await expect(first.getByRole('img', { name: '3星' })).toBeVisible()
  // The entries are the video and the two pictures.
  await expect(first.locator('li')).toHaveCount(3)
  // For 评价(12), `exec` returns the array ["12"], which `Number` turns into 12. Without digits it
  // returns null, which becomes 0.
  const total = Number(/\d+/.exec(before!))
  // One more than before, not two: the second attempt must not count as another review.
  await expect(topPage(page).getByRole('heading', { name: `评价(${total + 1})` })).toBeVisible()
  // Each file was uploaded only once.
  expect((await receivedRequests(request, '/inner/file/upload/evaluate')).length).toBe(4)
  await tapAndPause(first.getByRole('button', { name: '播放视频' }))
  await expect(topPage(page).locator('video')).toBeVisible()
})

test('a merchant applies, is refused, applies again, appears for others, and leaves', async ({ browser, request }) => {
  const unbound = await openApp(browser, await createPerson(request, '林夏'))
  await openPage(unbound, '/pages/merchant/agreement')
  await tapAndPause(button(unbound, '同意'))
  // This user has no linked account and is sent to the page for it instead of the form.
  await expectPage(unbound, 'pages/welfare/kvt_user_box')

  const owner = await signInSeeded(request, 3)
  const page = await openApp(browser, owner)
  await simulatePhoneEvent(page, 'position', { at: HANGZHOU })
  await openPage(page, '/pages/merchant/record')
  await tapAndPause(button(page, '入驻商户'))
  await tapAndPause(button(page, '同意'))
  await button(page, '提交审核').click()
  // An empty form reports several problems; the first one concerns the name.
  await expect(topPage(page).getByRole('alert').first()).toHaveText('请填写商户名称')

  await fieldByPlaceholder(page, '请填写商户名称').fill('明远书屋')
  // Phones with little memory may close the app while the camera is open. The form must keep its text.
  await page.reload()
  await expect(fieldByPlaceholder(page, '请填写商户名称')).toHaveValue('明远书屋')
  await simulatePhoneEvent(page, 'position', { at: HANGZHOU })
  await pickFiles(page, '上传商户头像', createPictures(1))
  await button(page, '请选择商户类型').click()
  // Confirms the type that the picker has preselected, without choosing one.
  await topPage(page).getByRole('button', { name: '确认' }).click()
  await fieldByPlaceholder(page, '请填写商户电话').fill('057188001234')
  await tapAndPause(button(page, '请选择省市区'))
  // The first suggested place is already chosen, so confirming is enough to fill in province, city
  // and district.
  await expect(topPage(page).getByRole('radio').first()).toBeChecked()
  await button(page, '确认选点').click()
  await expect(topPage(page).getByText(/^浙江省 · 杭州市 · /)).toBeVisible()
  await pickFiles(page, '上传身份证人像面', createPictures(1))
  await pickFiles(page, '上传身份证国徽面', createPictures(1))
  await fieldByPlaceholder(page, '请输入商户业务介绍和商品介绍').fill('一家安静的小书店，周末有读书会，茶水自取，欢迎带着孩子来坐一个下午。')
  await pickFiles(page, '添加商户图片', createPictures(2))
  await button(page, '提交审核').click()
  // The list in brackets demands exactly one alert. It proves that the other fields are accepted
  // and only the third picture is missing.
  await expect(topPage(page).getByRole('alert')).toHaveText(['最少选择3张商户图片'])
  // The new picture is added to the two existing ones, though it has the same name and content as
  // the first of them.
  await pickFiles(page, '添加商户图片', createPictures(1))
  await devRequest(request, 'fault', { path: '/store/storeEnter', mode: 'lose' })
  await button(page, '提交审核').click()
  await expectHint(page, '网络连接失败，请稍后重试')
  // Unlike the anonymous review, this repetition needs no question to the user: it simply has to
  // succeed.
  await button(page, '提交审核').click()
  await expectHint(page, '审核提交成功')
  await expectPage(page, 'pages/index/index')
  await openPage(page, '/pages/merchant/record')
  // A single row proves that the lost first attempt and the second one didn't create two
  // applications.
  await expect(merchantRows(page)).toHaveCount(1)
  await expect(merchantRows(page)).toContainText('审核中')

  // Decides the first application that the server lists. A text refuses it and becomes the reason
  // shown to the owner; an empty text accepts it. The id is returned for the card that is sent
  // later.
  const decide = async (auditIdea = '') => {
    const [{ id }] = await devRequest(request, 'merchants')
    await devRequest(request, 'merchants', { id, auditIdea })
    return id
  }
  await decide('门头照片不清楚')
  // The list was loaded before the application was decided.
  await expect(merchantRows(page)).toContainText('审核中')
  // The outdated row still leads to the current decision, because the reason appears on the page
  // behind it.
  await tapAndPause(merchantRows(page).getByRole('button').first())
  await expect(topPage(page).getByText('门头照片不清楚')).toBeVisible()
  await tapAndPause(button(page, '重新提交'))
  await expect(fieldByPlaceholder(page, '请填写商户名称')).toHaveValue('明远书屋')
  // Counted once the form is filled in again. Submitting it must reuse the pictures already on the
  // server, so the number has to stay the same.
  const sent = (await receivedRequests(request, '/inner/file/upload/storeOffline')).length
  await button(page, '提交审核').click()
  await expectHint(page, '审核提交成功')
  await expectPage(page, 'pages/merchant/record')
  expect((await receivedRequests(request, '/inner/file/upload/storeOffline')).length).toBe(sent)
  const id = await decide()

  const [guest, friend] = await createFriends(request, '苏晴', '安娜')
  const theirs = await openApp(browser, guest)
  await openList(theirs)
  await fieldByPlaceholder(theirs, '请输入线下商户名称').fill('明远')
  await button(theirs, '搜索').click()
  await expect(merchantRows(theirs)).toHaveCount(1)

  // A merchant's card in a chat opens its page. After the merchant has left, the page says so.
  const card = { id, storeName: '明远书屋', score: '', openHoursStart: '08:00', openHoursEnd: '20:00', avatarImg: '' }
  // Delivers the card to the guest as if the friend had sent it. The content is JSON within the
  // packet, and the ids of sender and receiver are strings.
  await devRequest(request, 'packet', { userId: guest.user.id, packet: { action: '0', sender: String(friend.user.id), receiver: String(guest.user.id), format: 61, content: JSON.stringify(card), id: '900001' } })
  await openPage(theirs, `/pages/dialog/index?id=${friend.user.id}&action=0`)
  await tapAndPause(topPage(theirs).getByRole('button', { name: /明远书屋/ }))
  await expect(topPage(theirs).getByRole('heading', { name: '明远书屋' })).toBeVisible()

  await openPage(page, '/pages/merchant/record')
  await button(page, '取消入驻').click()
  await page.getByRole('button', { name: '确认', exact: true }).click()
  await expect(merchantRows(page)).toContainText('重新入驻')
  // The guest goes back to the chat and taps the same card as before. The card itself remains, so
  // the page behind it has to find out that the merchant has left.
  await tapAndPause(button(theirs, '返回'))
  await tapAndPause(topPage(theirs).getByRole('button', { name: /明远书屋/ }))
  await expect(topPage(theirs).getByText('该商户已下架')).toBeVisible()
  // Asks the server directly, because a list that is already open could still show the merchant.
  await requestAs(request, guest, 'POST', '/store/storeNearby', { storeName: '明远' }).then(({ totalElements }) => expect(totalElements).toBe(0))
})

test('the map starts around the user, leads from the country to a merchant and back, and keeps its markers while moving', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await simulatePhoneEvent(page, 'position', { at: HANGZHOU })
  await openPage(page, '/pages/merchant/merchant_gps')
  const marker = (name: string | RegExp) => topPage(page).locator('.marker').filter({ hasText: name })
  // Pins mark single merchants, in contrast to markers such as 34 个商户, which stand for a group.
  const pins = topPage(page).locator('.marker:has(img[src*=store_pin])')
  await expect.poll(() => pins.count()).toBeGreaterThan(0)
  // While the map is still moving, a click could miss its target, so the test waits after steps
  // that move it.
  await waitForAnimations(page)
  await button(page, '看全国').click()
  await marker('34 个商户').click()
  // Waiting for the nine groups of the next level matters: a group there has the same text, and an
  // early click could hit the old marker again.
  await expect(marker(/个商户/)).toHaveCount(9)
  await waitForAnimations(page)
  await marker('34 个商户').click()
  await expect.poll(() => pins.count()).toBeGreaterThan(25)
  await waitForAnimations(page)

  // Moving the map a little must not recreate the markers that remain visible.
  await pins.evaluateAll(all => all.forEach(pin => pin.setAttribute('data-stays', '')))
  // The box gives the map's place on the screen, from which the drags below calculate their
  // coordinates.
  const box = (await topPage(page).getByRole('application', { name: '地图' }).boundingBox())!
  await page.mouse.move(box.x + 40, box.y + box.height - 60)
  await page.mouse.down()
  // Drags 20 pixels to the right and 30 up. Five steps produce several move events, as a finger
  // would.
  await page.mouse.move(box.x + 60, box.y + box.height - 90, { steps: 5 })
  // Resting before the release ends the gesture as a short drag and not as a flick.
  await page.waitForTimeout(200)
  await page.mouse.up()
  await waitForAnimations(page)
  // A recreated pin would lack the attribute set above. A pin that newly came into view would lack
  // it too, so the drag has to stay small.
  expect(await pins.evaluateAll(all => all.filter(pin => !pin.hasAttribute('data-stays')).length)).toBe(0)

  const named = topPage(page).locator('.marker:has(.label)').first()
  // The name is read before the click, since the sheet that opens is then identified by it.
  const name = await named.locator('.label').textContent()
  await named.click()
  const sheet = topPage(page).getByRole('region', { name: name! })
  await expect(sheet.getByRole('heading', { name: name! })).toBeVisible()
  await expect(sheet.getByRole('heading', { name: /^评价\(\d+\)$/ })).toBeVisible()
  await sheet.getByRole('button', { name: '展开' }).click()
  await simulatePhoneEvent(page, 'back')
  // Going back from the expanded sheet only collapses it, so the button for expanding is there
  // again.
  await expect(sheet.getByRole('button', { name: '展开' })).toBeVisible()
  await waitForAnimations(page)
  await page.mouse.move(box.x + 40, box.y + 200)
  await page.mouse.down()
  // Dragging the map itself, above the collapsed sheet, closes the sheet.
  await page.mouse.move(box.x + 60, box.y + 240, { steps: 5 })
  await page.mouse.up()
  await expect(sheet).toBeHidden()

  await fieldByPlaceholder(page, '请输入线下商户名称').fill('书店')
  await page.keyboard.press('Enter')
  await expect(topPage(page).getByRole('heading', { name: /书店$/ })).toBeVisible()
  await button(page, '看全国').click()
  await expect(marker(/个商户/)).toHaveCount(7)
  await button(page, '回到我的位置').click()
  // The country view shows groups only, so pins prove that the map has returned to the
  // surroundings of the user.
  await expect.poll(() => pins.count()).toBeGreaterThan(0)
})
