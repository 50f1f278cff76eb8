/*
 * Checks abilities that many pages rely on: picking, compressing and uploading pictures,
 * downloads, permissions, web pages, skins, scanned codes and links. Pictures are generated in the
 * browser or in memory, and the results are judged by what the server stored and which requests it
 * received. Some tests replace answers through page.route or write to localStorage to create a
 * state directly. Routes and stored values stay in force for the rest of their test, so the later
 * steps build on the earlier ones.
 */
import type { Locator, Page } from '@playwright/test'
import type { Person } from './people'
import { Buffer } from 'node:buffer'
import { writeFileSync } from 'node:fs'
import QRCode from 'qrcode'
import { button, createFriends, createPerson, devRequest, expectHint, expectPage, openApp, openPage, receivedRequests, requestAs, simulatePhoneEvent, topPage } from './people'
import { expect, test } from './test'

const MB = 1024 * 1024

/**
 * Has the fields that Playwright's setFiles expects for a file that exists only in memory.
 */
interface Picture { name: string, mimeType: string, buffer: Buffer }

/** Creates a photo with random noise, so that its file is as large as that of a camera. */
async function createPhoto(page: Page, width: number, height: number, quality: number, mimeType = 'image/jpeg'): Promise<Picture> {
  // The function runs inside the browser and can't see the variables out here, so the values are
  // passed as an argument.
  const address = await page.evaluate(([width, height, quality, mimeType]) => {
    const [canvas, tile] = [document.createElement('canvas'), document.createElement('canvas')]
    const noise = tile.getContext('2d')!.createImageData(tile.width, tile.height)
    // Each pixel takes four bytes: red, green, blue and alpha. The bytes at 3, 7, 11 and so on are
    // alpha and become 255, which is opaque; the others get a random value below 160.
    noise.data.forEach((_, at) => noise.data[at] = at % 4 === 3 ? 255 : Math.random() * 160)
    tile.getContext('2d')!.putImageData(noise, 0, 0)
    canvas.width = width
    canvas.height = height
    const context = canvas.getContext('2d')!
    // Only the small tile is filled with noise pixel by pixel. Repeating it covers a canvas of any
    // size quickly, and the file still compresses badly.
    context.fillStyle = context.createPattern(tile, 'repeat')!
    context.fillRect(0, 0, width, height)
    return canvas.toDataURL(mimeType, quality)
  }, [width, height, quality, mimeType] as const)
  // A data URL has the form "data:type;base64,content", so the part after the comma is the file.
  return { name: `${width}.jpg`, mimeType, buffer: Buffer.from(address.split(',')[1], 'base64') }
}

async function pickFiles(page: Page, by: string, files: Picture[] | string) {
  // Both start together, because a chooser that opens before the wait begins would be missed.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, by).click()])
  await chooser.setFiles(files)
}

test('picked pictures are compressed and sent in order', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'), '/#/pages/samples')
  const heavy = await createPhoto(page, 1400, 1050, 1)
  const light = await createPhoto(page, 640, 480, 0.5)
  // A small photo isn't compressed, but mustn't tell where it was taken.
  light.buffer = Buffer.concat([light.buffer, Buffer.from('exif:GPSLatitude="31.2304"')])
  // Fetches the stored file and searches its raw bytes, so it finds the position wherever it is in
  // the file.
  const tellsPosition = async (picture: Locator) => (await (await request.get((await picture.getAttribute('src'))!)).body()).includes('31.2304')
  const middle = await createPhoto(page, 900, 600, 0.9)
  const long = await createPhoto(page, 1080, 5000, 0.9)
  // PNG is lossless, so the quality given here has no effect.
  const screenshot = await createPhoto(page, 1080, 1920, 1, 'image/png')
  // The drawing has a viewBox but no width or height. The test still expects a stored picture 1080
  // pixels wide.
  const drawing = { name: 'sun.svg', mimeType: 'image/svg+xml', buffer: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><circle r="9"/></svg>') }
  // Checks the test data itself: if the noise compressed differently, the later comparisons of
  // size would no longer prove anything.
  expect(heavy.buffer.length).toBeGreaterThan(3 * MB)
  expect(light.buffer.length).toBeLessThan(0.3 * MB)

  const huge = test.info().outputPath('huge.png')
  // The file contains only zeros. Its 11 MB are above the limit of 10 MB, and the message expected
  // is the one about size, not the one about an unreadable picture.
  writeFileSync(huge, Buffer.alloc(11 * MB))
  await pickFiles(page, '添加图片', huge)
  await expect(page.getByText('上传图片不能超过10M！')).toBeVisible()
  await pickFiles(page, '添加图片', [{ name: 'unreadable.heic', mimeType: 'image/heic', buffer: Buffer.from('photo') }])
  await expectHint(page, '这张图片无法打开，请换一张')
  // Neither of the two refused files may be left in the selection, so there is nothing to upload.
  await expect(button(page, '上传')).toBeDisabled()

  await pickFiles(page, '添加图片', [heavy, light, middle, long, screenshot, drawing])
  // Holding up one request for a second leaves time to see the progress bar. It would also reveal
  // a list sorted by completion if uploads overlapped.
  await devRequest(request, 'fault', { path: '/inner/file/upload', mode: 'slow', ms: 1000, times: 1 })
  await button(page, '上传').click()
  await expect(page.getByRole('alert').getByRole('progressbar')).toBeVisible()

  const stored = topPage(page).getByRole('list', { name: '已上传' }).locator('img')
  // This waits for all six pictures; all() below takes whatever is there at that moment.
  await expect(stored).toHaveCount(6)
  const pictures = await Promise.all((await stored.all()).map(async (image) => {
    const reply = await request.get((await image.getAttribute('src'))!)
    // naturalWidth is 0 until a picture has loaded, so decode() is awaited first.
    return { width: await image.evaluate(async (img: HTMLImageElement) => img.decode().then(() => img.naturalWidth)), bytes: (await reply.body()).length }
  }))
  // The order is that of picking. Only the first picture is narrowed, from 1400 to 1280 pixels;
  // the long one keeps its 1080 despite its height of 5000.
  expect(pictures.map(({ width }) => width)).toEqual([1280, 640, 900, 1080, 1080, 1080])
  // The length is unchanged although the position is gone, so its bytes are replaced and not cut
  // out.
  expect(pictures[1].bytes).toBe(light.buffer.length)
  expect(await tellsPosition(stored.nth(1))).toBe(false)
  expect(pictures[0].bytes).toBeLessThan(heavy.buffer.length / 3)
  // Six requests for six pictures: the oversized and the unreadable file never reached the server.
  expect(await receivedRequests(request, '/inner/file/upload')).toHaveLength(6)

  await button(page, '上传到商城').click()
  // The list still shows the earlier uploads at first. Waiting for the shop's address keeps the
  // following checks from measuring the old pictures.
  await expect(stored.first()).toHaveAttribute('src', /\/shop\/picture\//)
  const widths = await stored.evaluateAll(images => Promise.all((images as HTMLImageElement[]).map(image => image.decode().then(() => image.naturalWidth))))
  expect(widths).toEqual([1280, 640, 900, 1080, 1080, 1080])
  expect(await tellsPosition(stored.nth(1))).toBe(false)
})

test('cancelling a picker or denying a permission changes nothing', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'), '/#/pages/samples')
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, '添加图片').click()])
  // The event that a browser sends when the user closes the picker is dispatched by hand, as the
  // test has no picker window to close.
  await chooser.element().evaluate(field => field.dispatchEvent(new Event('cancel')))
  await expect(button(page, '添加图片')).toBeEnabled()

  await simulatePhoneEvent(page, 'permission', { name: 'camera', state: 'refused' })
  let opened = 0
  // Registered after the first chooser, so the counter covers only the two attempts without
  // permission. Both must leave it at 0.
  page.on('filechooser', () => opened++)
  await button(page, '添加图片').click()
  // The button is locked while the permission is being requested and must be released after the
  // refusal.
  await expect(button(page, '添加图片')).toBeDisabled()
  await expect(button(page, '添加图片')).toBeEnabled()

  await simulatePhoneEvent(page, 'permission', { name: 'camera', state: 'blocked' })
  await button(page, '添加图片').click()
  await page.getByRole('alertdialog').getByText('您未开启相机权限').waitFor()
  await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).click()
  await expectPage(page, 'pages/samples')
  await expect(button(page, '添加图片')).toBeEnabled()
  expect(opened).toBe(0)
})

test('an interrupted download is retried at most three times', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'), '/#/pages/samples')
  let asked = 0
  // The number of coming requests that fail. The handler counts it down, so the test can set it
  // again for another round.
  let broken = 3
  await page.route('**/file/user-icon/1', (route) => {
    // An img element may load the same address. Only requests made by fetch belong to the download
    // and are counted.
    if (route.request().resourceType() !== 'fetch')
      return route.fallback()
    asked++
    // The value is compared before it is lowered: from 3, the requests see 3, 2 and 1 and fail,
    // and a fourth would get through. That exactly three were made shows that the app gave up.
    return broken-- > 0 ? route.fulfill({ status: 502 }) : route.fallback()
  })
  await button(page, '下载图片').click()
  await expect(page.getByText('下载失败，请稍后重试')).toBeVisible()
  expect(asked).toBe(3)
  // Two failures leave the third and last attempt to succeed.
  broken = 2
  await button(page, '下载图片').click()
  await expect(topPage(page).getByRole('img', { name: '下载的图片' })).toBeVisible()
})

test('the ecosystem tab opens its services, but not "people nearby" in teenager mode', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'), '/#/pages/index/moments')
  const services = topPage(page).getByRole('listitem')
  await expect(services).toHaveText(['会议', '附近', '视频号', 'Orvane公益', '工分', '工分有礼', '工分大转盘', '工分商城', '线下商户', '商城', '火车票机票', '酒店民宿'])

  await button(page, '工分').click()
  await expectPage(page, 'pages/welfare/kvt_user_box')
  await simulatePhoneEvent(page, 'back')
  await button(page, '附近').click()
  await expectPage(page, 'pages/people_nearby/people_nearby_autograph')
  await simulatePhoneEvent(page, 'back')
  await button(page, '酒店民宿').click()
  await expect(topPage(page).getByRole('heading', { name: '酒店民宿' })).toBeVisible()

  // Writes the mode straight to the browser's storage, without the settings page. The app is
  // reloaded after each change so that it reads the new value.
  const teenagers = (on: boolean) => page.evaluate(on => localStorage.setItem('teenagers', String(on)), on)
  await teenagers(true)
  await simulatePhoneEvent(page, 'back')
  // A reload would be cancelled while the browser is still going back in its history.
  await expect(page).toHaveURL(/index\/moments$/)
  await page.reload()
  await expect(services).toHaveCount(10)
  // 视频号 was third in the full list and moves up to second place, since 附近 before it is gone.
  await expect(services.nth(1)).toHaveText('视频号')
  await teenagers(false)
  await page.reload()
  await expect(services.nth(1)).toHaveText('附近')
})

test('a running prize wheel opens without its start page', async ({ browser, request }) => {
  const page = await openApp(browser, await devRequest<Person>(request, 'signIn', { userId: 1 }), '/#/pages/index/moments')
  // The route handler below reads this object at each request, so changing wdStatus later changes
  // the next answer without a new route.
  const wheel = { status: 1, msg: '', data: { recordId: 77, wdStatus: 1, expireStatus: 0 } }
  await page.route('**/wheelDraw/perCheck', route => route.fulfill({ json: { code: 200, data: wheel } }))
  // The account data arrives some time after the start. The wheel is tapped only once it is
  // stored.
  await expect.poll(() => page.evaluate(() => localStorage.getItem('kvt_user'))).toContain('kvtUsername')
  await button(page, '工分大转盘').click()
  await expectPage(page, 'pages/turntable/cash_table')
  await simulatePhoneEvent(page, 'back')
  wheel.data.wdStatus = 2
  await button(page, '工分大转盘').click()
  await expectPage(page, 'pages/turntable/index')
})

test('members can change the skin of the app, and others learn that it requires a membership', async ({ browser, request }) => {
  const stranger = await openApp(browser, await createPerson(request, '林夏'), '/#/pages/skin/index')
  await button(stranger, '去使用').click()
  await expect(stranger.getByText('该主题为会员专享!')).toBeVisible()
  await stranger.getByRole('button', { name: '开通会员' }).click()
  await expectPage(stranger, 'pages/vip/index')

  const member = await openApp(browser, await devRequest<Person>(request, 'signIn', { userId: 1 }), '/#/pages/skin/index')
  await button(member, '去使用').click()
  await expect(member.getByText('更换主题成功')).toBeVisible()
  // The first round checks the skin right after the change, the second after a reload, which it
  // survives only if it was saved.
  for (const restart of [false, true]) {
    if (restart)
      await member.reload()
    await openPage(member, '/pages/index/moments')
    await expect(member.getByRole('button', { name: '生态' }).locator('img')).toHaveAttribute('src', /_vip/)
    await expect(topPage(member).locator('.tab')).toHaveCSS('background-image', /indexBg_vip/)
  }
})

test('web pages open with their title, and other addresses are refused', async ({ browser, request, baseURL }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await expectPage(page, 'pages/index/index')
  // The inner address has its own ? and &. Without the encoding, b=2 would be read as a parameter
  // of the outer page.
  await openPage(page, `/pages/web/index?url=${encodeURIComponent(`${baseURL}/dev?a=1&b=2`)}`)
  await expect(topPage(page).getByRole('heading', { name: 'Mivora 开发面板' })).toBeVisible()
  for (const url of ['', 'javascript:alert(1)']) {
    await openPage(page, `/pages/web/index?url=${encodeURIComponent(url)}`)
    await expect(page.getByText('参数错误：无效的地址')).toBeVisible()
    // The refused page must close again and leave the web page opened before it on top.
    await expect(topPage(page).getByRole('heading', { name: 'Mivora 开发面板' })).toBeVisible()
    // The message has to disappear before the next round, which could otherwise pass on the
    // message of this one.
    await expect(page.getByText('参数错误：无效的地址')).toBeHidden()
  }
})

test('a picture with a small file but many pixels is scaled down before sending', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'), '/#/pages/samples')
  const address = await page.evaluate(() => {
    // An empty canvas has 24 million pixels but compresses to very little, so a check of the file
    // size alone would let it through.
    const canvas = Object.assign(document.createElement('canvas'), { width: 6000, height: 4000 })
    return canvas.toDataURL('image/webp', 0.5)
  })
  await pickFiles(page, '添加图片', [{ name: 'plain.webp', mimeType: 'image/webp', buffer: Buffer.from(address.split(',')[1], 'base64') }])
  await button(page, '上传').click()
  const stored = topPage(page).getByRole('list', { name: '已上传' }).locator('img')
  // The precision of -5 allows a difference of less than 50,000 pixels. Scaled to 16 million in
  // the same proportions, the picture is about 4899 × 3266, or 16,000,134 pixels, since sides are
  // whole numbers.
  expect(await stored.evaluate(async (image: HTMLImageElement) => image.decode().then(() => image.naturalWidth * image.naturalHeight))).toBeCloseTo(16_000_000, -5)
})

test('a scanned code opens its target or displays its text', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  await expectPage(page, 'pages/index/index')
  // The code is read from a picture in the album, so the test needs no camera.
  const scan = async (text: string) => {
    await openPage(page, '/pages/index/scan')
    await pickFiles(page, '相册', [{ name: 'code.png', mimeType: 'image/png', buffer: await QRCode.toBuffer(text) }])
  }
  await scan('https://mivora.example/share/pages/index/user?t=0&n=A&i=2&u=key')
  await expectPage(page, 'pages/member/user_info')
  // The short names of the link are translated: i=2 becomes uid and u=key becomes userKey.
  expect(page.url()).toContain('uid=2&userKey=key')
  // This address also has a t parameter but isn't a share link, so it must open as an ordinary web
  // page.
  await scan('https://example.com/?t=3')
  await expectPage(page, 'pages/web/index')
  await scan('向日葵')
  await expect(page.getByRole('alertdialog', { name: '扫描结果' })).toContainText('向日葵')
  await page.getByRole('button', { name: '取消' }).click()
  await simulatePhoneEvent(page, 'link', { text: 'kvtim://{"t":5,"i":9}' })
  await expectPage(page, 'pages/merchant/offline_merchant_details')
})

test('a group link asks before joining, and only once', async ({ browser, request }) => {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  const me = await createPerson(request, '林夏')
  const group = await requestAs(request, anna, 'POST', '/group', { name: '读书会', idList: [bo.user.id] })
  const [page, annas] = await Promise.all([openApp(browser, me), openApp(browser, anna, `/#/pages/dialog/index?id=${group}&action=3`)])
  await requestAs(request, bo, 'POST', '/message/group', { groupId: group, content: '大家好', format: 0 })
  // Waits until the chat receives messages live; the notice about the new member has to arrive the
  // same way later.
  await expect(topPage(annas).getByText('大家好')).toBeVisible()
  const { mark } = await requestAs(request, anna, 'GET', `/group/${group}`)
  // The link carries the group, the member who shares it and the group's mark, which is read from
  // the server above.
  const follow = () => simulatePhoneEvent(page, 'link', { text: `kvtim://{"t":1,"i":${group},"ui":${anna.user.id},"m":"${mark}"}` })
  const dialog = page.getByRole('alertdialog', { name: '加入群聊' })

  await follow()
  await dialog.getByRole('button', { name: '取消' }).click()
  // Cancelling must send nothing, which also makes the count of one at the end meaningful.
  expect(await receivedRequests(request, '/group/codeInviteUser')).toEqual([])
  await follow()
  await dialog.getByRole('button', { name: '加入' }).click()
  await expectPage(page, 'pages/dialog/index')
  await expect(topPage(page).getByText('您已加入群聊')).toBeVisible()
  await expect(topPage(annas).getByText('林夏通过分享加入群聊')).toBeVisible()
  // The notice above contains the name as well. Only an exact match proves that it is also
  // displayed by itself.
  await expect(topPage(annas).getByText('林夏', { exact: true })).toBeVisible()

  await simulatePhoneEvent(page, 'back')
  await expectPage(page, 'pages/index/index')
  await follow()
  // For a member, the link leads straight to the chat. The dialog isn't answered this time, and
  // the number of join requests stays at one.
  await expectPage(page, 'pages/dialog/index')
  expect(await receivedRequests(request, '/group/codeInviteUser')).toHaveLength(1)
})

test('a shared link opens its target in the app, only once', async ({ browser, request }) => {
  const [me, anna] = await createFriends(request, '林夏', '安娜')
  const page = await openApp(browser, me, `/share/pages/index?t=0&i=${anna.user.id}`)
  await expectPage(page, 'pages/member/user_info')
  await expect(topPage(page).getByText('安娜').first()).toBeVisible()
  // The parameters of the link are gone from the address, so a reload has nothing left that would
  // open the target again.
  expect(new URL(page.url()).search).toBe('')
})
