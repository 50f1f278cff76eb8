/*
 * Drives two browser pages, one for each of two friends, through sending pictures, videos, files
 * and products in a chat. Each test creates its own pair of friends and opens their chat on both
 * sides; one page then sends, and the other mostly proves what arrived. Server faults are armed
 * through `failRequests` before the action they are to hit, and the requests recorded by the
 * server show how often something was uploaded or posted. Steps within a test build on each other:
 * counts and widths include what earlier steps left in the chat, so inserting a message shifts
 * later numbers.
 */
import type { APIRequestContext, Browser, Locator, Page } from '@playwright/test'
import { Buffer } from 'node:buffer'
import { readFileSync, writeFileSync } from 'node:fs'
import { chatAddress, chatWindow, longPress } from './chats'
import { button, createFriends, devRequest, expectHint, expectPage, openApp, openPage, receivedRequests, requestAs, simulatePhoneEvent, tapAndPause, topPage } from './people'
import { expect, test } from './test'

const MB = 1024 * 1024

/**
 * Locators are evaluated anew at each use, so these also find messages that arrive later or are
 * restored by a reload.
 */
const messages = (page: Page) => chatWindow(page).getByRole('article')
const pictures = (page: Page) => messages(page).getByRole('button', { name: '查看图片' })
const retryButton = (message: Locator) => message.getByRole('button', { name: '重新发送' })
const failRequests = (request: APIRequestContext, data: object) => devRequest(request, 'fault', data)

async function openTwoFriends(request: APIRequestContext, browser: Browser) {
  const [me, other] = await createFriends(request, '陈雨', '林晓峰')
  // The addresses are crossed: each person opens the chat with the other one.
  const [mine, theirs] = await Promise.all([openApp(browser, me, chatAddress(other)), openApp(browser, other, chatAddress(me))])
  return { me, other, mine, theirs }
}

/**
 * The shape in which Playwright's `setFiles` takes a file from memory. A string is taken as a path
 * instead.
 */
interface PickedFile { name: string, mimeType: string, buffer: Buffer }

/** Creates pictures that can be told apart by their widths. */
async function createPictures(page: Page, widths: number[], height = 300): Promise<PickedFile[]> {
  // The callback runs inside the browser and can't see variables of the test, so widths and height
  // travel as an argument. `as const` keeps the pair a tuple for the type checker.
  const addresses = await page.evaluate(([widths, height]) => widths.map((width) => {
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    const context = canvas.getContext('2d')!
    // The hue repeats after 360, so 370 becomes 10 and 380 becomes 20. The tests rely on the
    // width, not on the color.
    context.fillStyle = `hsl(${width % 360} 60% 60%)`
    context.fillRect(0, 0, width, height)
    return canvas.toDataURL('image/jpeg')
  }), [widths, height] as const)
  // A data address has the form `data:image/jpeg;base64,...`. Base64 contains no comma, so the
  // part after the comma is the whole file.
  return addresses.map((address, at) => ({ name: `${widths[at]}.jpg`, mimeType: 'image/jpeg', buffer: Buffer.from(address.split(',')[1], 'base64') }))
}

/**
 * Returns the tool's button without tapping it, because callers must first start waiting for a
 * file chooser or a new page.
 */
async function openTool(page: Page, name: string) {
  const more = page.getByRole('button', { name: '更多' })
  // The button tells whether the panel of tools is open: a panel that is closing stays visible for a moment.
  if (await more.getAttribute('aria-expanded') !== 'true')
    await more.click()
  // Names match by substring by default, so 图片 would also find the 查看图片 buttons of pictures
  // already in the chat.
  return page.getByRole('button', { name, exact: true })
}

async function pickFiles(page: Page, name: string, files: PickedFile[] | PickedFile | string) {
  const tool = await openTool(page, name)
  // The wait has to start before the click, or a chooser that opens quickly would be missed.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), tool.click()])
  await chooser.setFiles(files)
}

/** Checks the original widths of the pictures in the chat, in their order. */
const expectWidths = (page: Page, widths: number[]) => expect(async () => {
  // `evaluateAll` doesn't wait for elements and takes only those present at that moment, so the
  // whole check is repeated until it passes or 20 seconds are over.
  const shown = await pictures(page).locator('img').evaluateAll(images => Promise.all((images as HTMLImageElement[]).map(async (image) => {
    // Lazy pictures outside the visible area may not load until someone scrolls to them. Switching
    // them to eager lets `decode` finish for the entire chat.
    image.loading = 'eager'
    // `decode` rejects for a picture that can't be loaded, which fails this attempt and leads to
    // another one.
    await image.decode()
    return image.naturalWidth
  })))
  // Comparing the lists checks number and order together: [320, 310] doesn't pass for [310, 320].
  expect(shown).toEqual(widths)
}).toPass({ timeout: 20_000 })

test('nine pictures appear at once and arrive in order', async ({ browser, request }) => {
  const { mine, theirs } = await openTwoFriends(request, browser)
  const widths = [310, 320, 330, 340, 350, 360, 370, 380, 390]
  const nine = await createPictures(mine, widths)

  const huge = test.info().outputPath('huge.jpg')
  writeFileSync(huge, Buffer.alloc(11 * MB))
  await pickFiles(mine, '图片', huge)
  await expect(mine.getByText('上传图片不能超过10M！')).toBeVisible()
  // A count of zero would pass at once, so it is checked only after the hint has shown that the
  // file was refused.
  await expect(messages(mine)).toHaveCount(0)

  // The first upload is the slowest, but no other picture may arrive before it.
  await failRequests(request, { path: '/file/upload/signed', mode: 'slow', ms: 1500, times: 2 })
  await pickFiles(mine, '图片', nine)
  await expect(pictures(mine)).toHaveCount(9)
  // A progress bar that is still visible after the count proves that the nine pictures were
  // displayed before sending had finished.
  await expect(mine.getByRole('progressbar', { name: '发送中' }).first()).toBeVisible()
  await expect(pictures(theirs)).toHaveCount(9)
  await expectWidths(theirs, widths)
  await expectWidths(mine, widths)
  await expect(mine.getByRole('progressbar', { name: '发送中' })).toHaveCount(0)

  await pictures(theirs).nth(3).click()
  // Index 3 is the fourth picture, 340 wide. The viewer also keeps neighboring slides, hence the
  // filter by `aria-hidden`, and a slide can hold a placeholder in front of the real picture,
  // hence the last image.
  await expect(theirs.getByRole('dialog').locator('.pswp__item[aria-hidden=false] .pswp__img').last()).toHaveJSProperty('naturalWidth', 340)
  await simulatePhoneEvent(theirs, 'back')
  // Going back closes the viewer but stays in the chat, which the following steps use.
  await expect(theirs.getByRole('dialog')).toHaveCount(0)

  // Neither pictures nor videos tell the receiver where they were taken.
  const position = 'exif:GPSLatitude="31.2304"'
  // Appends an MP4 box: four bytes of length, the type `udta`, then the text. The length includes
  // the header of 8 bytes, so 26 characters give 34, which fits into the last byte. After a JPEG,
  // the same bytes are just trailing data that decoders ignore.
  const withPosition = (file: Buffer) => Buffer.concat([file, Buffer.from([0, 0, 0, 8 + position.length]), Buffer.from(`udta${position}`)])
  const [photo] = await createPictures(mine, [400])
  await pickFiles(mine, '图片', { ...photo, buffer: withPosition(photo.buffer) })
  await pickFiles(mine, '视频', { name: 'sea.mp4', mimeType: 'video/mp4', buffer: withPosition(readFileSync('server/seed/videos/sea.mp4')) })
  // Nine pictures, the photo and the video make 11; the refused file left no message. Waiting for
  // them also ensures that both posts are on record before they are read.
  await expect(messages(theirs)).toHaveCount(11)
  for (const { body } of (await receivedRequests(request, '/message')).filter(({ path }) => path === '/message').slice(-2)) {
    // The content of a picture has no `video`, so its `image` is examined. For a video the default
    // isn't used, and the video itself is fetched.
    const { image, video = image } = JSON.parse(body.content)
    const file = await (await request.get(`/file/chat-space/${video}`)).body()
    // The remaining word proves that the appended data did reach the server. The complete text
    // with its value must be gone, so the expected pair is true, then false.
    expect([file.includes('GPSLatitude'), file.includes(position)]).toEqual([true, false])
  }

  // A drawing is as large as a photo, though it states the size of an icon.
  await pickFiles(mine, '图片', { name: 'sun.svg', mimeType: 'image/svg+xml', buffer: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24"><circle r="9"/></svg>') })
  // Nine pictures and the photo occupy indexes 0 to 9, and the video has no 查看图片 button, so the
  // drawing is at 10.
  await pictures(theirs).nth(10).click()
  await expect(theirs.getByRole('dialog').locator('.pswp__item[aria-hidden=false] .pswp__img').last()).toHaveCSS('width', '390px')
})

test('a failed file is marked, doesn\'t block the following ones, and is sent once on retry', async ({ browser, request }) => {
  const { mine, theirs } = await openTwoFriends(request, browser)
  // Counts the messages posted to the server, which tells whether a failed upload or a repeated
  // tap led to a message of its own.
  const posts = async () => (await receivedRequests(request, '/message')).filter(({ path }) => path === '/message').length

  // With `times: 1`, only the first upload request is refused. It belongs to the picture of 310,
  // so 320 has to get through alone.
  await failRequests(request, { path: '/file/upload/signed', mode: 'refuse', message: '上传失败', times: 1 })
  await pickFiles(mine, '图片', await createPictures(mine, [310, 320]))
  await expect(retryButton(messages(mine).first())).toBeVisible()
  await expect(pictures(theirs)).toHaveCount(1)
  await expectWidths(theirs, [320])
  expect(await posts()).toBe(1)

  // Closing the page during an upload must not lose the picked files.
  await failRequests(request, { path: '/file/upload/signed', mode: 'slow', ms: 5000, times: 2 })
  const uploads = async () => (await receivedRequests(request, '/file/upload/signed')).length
  // The count is taken before picking. Only when it has grown is the upload known to be under way,
  // and the reload interrupts it rather than preceding it.
  const earlier = await uploads()
  await pickFiles(mine, '图片', await createPictures(mine, [330]))
  await expect(pictures(mine)).toHaveCount(3)
  await expect.poll(uploads).toBeGreaterThan(earlier)
  await mine.reload()
  // The three are the failed 310, the delivered 320 and the interrupted 330, which now waits for a
  // retry instead of being sent by itself.
  await expect(pictures(mine)).toHaveCount(3)
  await expect(retryButton(messages(mine).last())).toBeVisible()
  await expectWidths(mine, [310, 320, 330])
  await expect(pictures(theirs)).toHaveCount(1)

  // The double click checks that two quick taps send the picture once; the total of posts below
  // would reveal a second message.
  await retryButton(messages(mine).last()).dblclick()
  await expect(pictures(theirs)).toHaveCount(2)
  await retryButton(messages(mine).first()).click()
  await expect(pictures(theirs)).toHaveCount(3)
  // The receiver sees the order of delivery, not of picking: 330 was retried before 310.
  await expectWidths(theirs, [320, 330, 310])
  await expect(mine.getByRole('button', { name: '重新发送' })).toHaveCount(0)
  expect(await posts()).toBe(3)

  // An upload continues after a lost connection.
  await failRequests(request, { path: '/file/upload/sign', mode: 'drop', times: 2 })
  await pickFiles(mine, '图片', await createPictures(mine, [340]))
  // No retry button is tapped here, so the app has to repeat the dropped requests by itself.
  await expect(pictures(theirs)).toHaveCount(4)

  // A file that is deleted while being sent isn't delivered, and doesn't block the next one.
  await failRequests(request, { path: '/file/upload/signed', mode: 'slow', ms: 30_000, times: 2 })
  const before = await uploads()
  await pickFiles(mine, '图片', await createPictures(mine, [350]))
  // One picture makes two requests to this path. Once both have arrived, both are held up by the
  // fault, so the deletion surely happens in the middle of sending.
  await expect.poll(uploads).toBe(before + 2)
  await longPress(pictures(mine).last())
  await mine.getByRole('menuitem', { name: '删除' }).click()
  // The menu item and the confirming button have the same name, so the button is looked up inside
  // the dialog.
  await mine.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  await expect(pictures(mine)).toHaveCount(4)
  await pickFiles(mine, '图片', await createPictures(mine, [360]))
  await expect(pictures(theirs)).toHaveCount(5)
  // The missing 350 proves that the deleted picture wasn't delivered, while 360 got past it.
  await expectWidths(theirs, [320, 330, 310, 340, 360])
})

test('a video of 61 s displays its cover and duration and plays, and a longer one is refused', async ({ browser, request }) => {
  const { mine, theirs } = await openTwoFriends(request, browser)
  await pickFiles(mine, '视频', 'e2e/files/62s.webm')
  await expect(mine.getByText('上传视频不能超过61秒！')).toBeVisible()
  // A video whose picture can't be decoded has only sound, like this file.
  const sound = Buffer.from('52494646a400000057415645666d74201000000001000100401f0000401f0000010008006461746180000000'.padEnd(344, '80'), 'hex')
  // Name and type both claim MP4, so only an attempt to read the content can reveal that there is
  // no picture.
  await pickFiles(mine, '视频', { name: 'sound.mp4', mimeType: 'video/mp4', buffer: sound })
  await expect(mine.getByText('该视频无法播放，请换一个')).toBeVisible()
  await expect(messages(mine)).toHaveCount(0)

  await pickFiles(mine, '视频', 'e2e/files/61s.webm')
  const video = messages(theirs).getByRole('button', { name: '播放视频 01:01' })
  await expect(video).toContainText('01:01')
  // `naturalWidth` is 0 until the cover has loaded, hence the polling.
  await expect.poll(() => video.locator('img').first().evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(64)

  await tapAndPause(video)
  const player = topPage(theirs).locator('video')
  // A position above zero proves that the video is really playing, not merely displayed.
  await expect.poll(() => player.evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(0)
  await button(theirs, '返回').click()
  await expect(video).toBeVisible()
  await tapAndPause(video)
  // Reloading on the player's page must bring back the same video. Its duration is NaN until the
  // metadata has loaded, so a rounded 61 also proves that the file was found again.
  await theirs.reload()
  // Whether the video starts by itself depends on the browser, which may wait for a tap after a reload.
  await expect.poll(() => player.evaluate((video: HTMLVideoElement) => Math.round(video.duration))).toBe(61)
})

test('a received file can be opened, and forwarding it needs no upload', async ({ browser, request }) => {
  const { mine, theirs } = await openTwoFriends(request, browser)
  // Picking a local file only adds it to the list of files; the tap on its entry sends it. The
  // name serves as a pattern, so it must not contain characters that would change its meaning
  // there.
  const sendFile = async (file: PickedFile) => {
    await tapAndPause(await openTool(mine, '文件'))
    await expectPage(mine, 'pages/dialog/fileList')
    const [chooser] = await Promise.all([mine.waitForEvent('filechooser'), button(mine, '本地文件').click()])
    await chooser.setFiles(file)
    await tapAndPause(topPage(mine).getByRole('button', { name: new RegExp(file.name) }))
  }
  // The reports share name and size and differ only in their first two characters. Those take
  // three bytes each in UTF-8, so a file has 2046 + 6 = 2052 bytes, displayed as 2.00KB.
  const text = (content: string) => ({ name: '报告.txt', mimeType: 'text/plain', buffer: Buffer.from(content.padEnd(2048, '.')) })

  await tapAndPause(await openTool(mine, '文件'))
  await expect(topPage(mine).getByText('暂未收到任何文件')).toBeVisible()
  await tapAndPause(button(mine, '关闭'))
  await pickFiles(mine, '图片', await createPictures(mine, [310]))
  await expect(pictures(theirs)).toHaveCount(1)
  await sendFile(text('第一'))
  await sendFile(text('第二'))
  // A long name without an extension
  await sendFile({ name: '大'.repeat(80), mimeType: '', buffer: Buffer.alloc(3 * MB) })
  await tapAndPause(messages(theirs).getByRole('button', { name: /文件 大/ }))
  await button(theirs, '下载文件').click()
  await expect(button(theirs, '打开文件')).toBeVisible()
  await simulatePhoneEvent(theirs, 'back')

  const files = messages(theirs).getByRole('button', { name: '文件 报告.txt' })
  await expect(files).toHaveCount(2)
  const contents: string[] = []
  for (const at of [0, 1]) {
    await tapAndPause(files.nth(at))
    await expect(topPage(theirs).getByText('文件大小: 2.00KB')).toBeVisible()
    await button(theirs, '下载文件').click()
    // Opening a file that the app has already fetched hands it to the browser as a download, which
    // lets the test read its name and bytes.
    const [saved] = await Promise.all([theirs.waitForEvent('download'), button(theirs, '打开文件').click()])
    expect(saved.suggestedFilename()).toBe('报告.txt')
    const stream = await saved.createReadStream()
    contents.push(Buffer.concat(await stream.toArray()).toString().slice(0, 2))
    await simulatePhoneEvent(theirs, 'back')
  }
  // Had the app stored downloads by name, the second report would have returned the content of the
  // first.
  expect(contents).toEqual(['第一', '第二'])

  await openPage(theirs, '/pages/member/currency')
  // The long file has 3 MB, and the two reports add only 4104 bytes, about 0.004 MB, which
  // disappears in two decimals.
  await button(theirs, '清除缓存 3.00MB').click()
  await expectHint(theirs, '缓存清理完成')
  await expect(button(theirs, '清除缓存 0B')).toBeVisible()
  await simulatePhoneEvent(theirs, 'back')
  await tapAndPause(files.first())
  await expect(button(theirs, '下载文件')).toBeVisible()
  await simulatePhoneEvent(theirs, 'back')

  const uploads = async () => (await receivedRequests(request, '/file/upload/signed')).length
  const before = await uploads()
  await tapAndPause(await openTool(theirs, '文件'))
  await tapAndPause(topPage(theirs).getByRole('button', { name: /报告.txt/ }).first())
  // The two reports that this side sent and the one that came back make three. Waiting for it
  // first makes the following comparison of uploads meaningful.
  await expect(messages(mine).getByRole('button', { name: '文件 报告.txt' })).toHaveCount(3)
  expect(await uploads()).toBe(before)
})

test('a download can be paused, continues where it stopped, and is complete', async ({ browser, request }) => {
  const { mine, theirs } = await openTwoFriends(request, browser)
  // The pattern repeats after 251 bytes, which doesn't fit into powers of two: offset 65536 holds
  // 25, not 0. A block that is lost, doubled or misplaced therefore changes the content.
  const content = Buffer.from(Uint8Array.from({ length: 6 * MB }, (_, at) => at % 251))
  await tapAndPause(await openTool(mine, '文件'))
  const [chooser] = await Promise.all([mine.waitForEvent('filechooser'), button(mine, '本地文件').click()])
  await chooser.setFiles({ name: '大.bin', mimeType: '', buffer: content })
  await tapAndPause(topPage(mine).getByRole('button', { name: /大.bin/ }))
  await tapAndPause(messages(theirs).getByRole('button', { name: '文件 大.bin' }))

  const network = await theirs.context().newCDPSession(theirs)
  // This command of the Chromium debugging protocol takes bytes per second, and -1 lifts the
  // limit. At 1 MB per second the file needs about six seconds, enough to pause it on the way.
  const throttle = (downloadThroughput: number) => network.send('Network.emulateNetworkConditions', { offline: false, latency: 0, downloadThroughput, uploadThroughput: -1 })
  await throttle(MB)
  // Answers one request with a web page and status 200, as a network with a login page would. The
  // app must not take it for the file; the next attempt reaches the server.
  await theirs.route(({ searchParams }) => searchParams.get('name') === '大.bin', route => route.fulfill({ contentType: 'text/html', body: '<p>请先登录网络</p>' }), { times: 1 })
  await button(theirs, '下载文件').click()
  await expect(topPage(theirs).getByRole('alert')).toContainText('下载中断了')
  await button(theirs, '继续下载').click()
  const progress = topPage(theirs).getByRole('progressbar', { name: '下载进度' })
  const percent = async () => Number(await progress.getAttribute('aria-valuenow'))
  await expect.poll(percent).toBeGreaterThan(20)
  await button(theirs, '暂停下载').click()
  const stopped = await percent()
  expect(stopped).toBeLessThan(100)
  // At this speed a running download would gain about 17 percent in a second, so an unchanged
  // number proves that it stopped.
  await theirs.waitForTimeout(1000)
  expect(await percent()).toBe(stopped)

  // A paused download keeps its progress after closing the page, and even after a restart.
  await theirs.reload()
  await expect(button(theirs, '继续下载')).toBeVisible()
  await expect.poll(percent).toBe(stopped)
  const ranges: (string | undefined)[] = []
  theirs.on('request', one => one.url().includes(encodeURIComponent('大.bin')) && ranges.push(one.headers().range))
  await throttle(-1)
  await button(theirs, '继续下载').click()
  const [saved] = await Promise.all([theirs.waitForEvent('download'), button(theirs, '打开文件').click()])
  // Exactly one request may follow, and it must start after the first byte: `bytes=2097152-`
  // matches, `bytes=0-` doesn't.
  expect(ranges).toEqual([expect.stringMatching(/^bytes=[1-9]\d+-$/)])
  expect(Buffer.concat(await (await saved.createReadStream()).toArray()).equals(content)).toBe(true)
})

test('a chat opened from a product offers to send it with one tap', async ({ browser, request }) => {
  const { me, other, mine, theirs } = await openTwoFriends(request, browser)
  const context = { type: 1, chatId: other.user.id, chatName: '山地车卖家', coverImage: '/static/wallpaper.svg', description: '九成新的山地车', price: '￥680.00' }
  // A received message proves that the app has loaded its features: before, it ignores goods from the marketplace.
  await requestAs(request, other, 'POST', '/message', { uid: me.user.id, content: '还在吗', format: 0 })
  await expect(messages(mine)).toHaveCount(1)
  await simulatePhoneEvent(mine, 'goods', { context })
  await expect(topPage(mine).getByText('九成新的山地车')).toBeVisible()
  // Tapping the text field dismisses the offer without sending anything, so the same product has
  // to be offered once more for the second half.
  await topPage(mine).getByRole('textbox', { name: '消息' }).click()
  await expect(topPage(mine).getByText('九成新的山地车')).toBeHidden()

  await simulatePhoneEvent(mine, 'goods', { context })
  await button(mine, '发送商品').click()
  await expect(button(mine, '发送商品')).toBeHidden()
  await expect(messages(theirs).getByRole('button', { name: /九成新的山地车.*查看商品/ })).toBeVisible()
})
