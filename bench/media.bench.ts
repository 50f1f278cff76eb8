/*
 * Measures how a chat copes with large media. One person sends a photo and a file of 500 MB
 * through the buttons of the app, while frame times or the memory of the processes are watched.
 * Then 2,000 pictures are sent by direct requests, and the receiver's chat is scrolled up to its
 * start. The frame tracker keeps its result on the window, so it has to be read before the page
 * navigates.
 */
import type { FileChooser, Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { Buffer } from 'node:buffer'
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import process from 'node:process'
import { withBuiltApp } from './builtApp'

const PICTURES = 2000
const MAX_SHRINKING_FRAME_MS = 100
/** The longest frame allowed while scrolling: three frames at 60 Hz, plus the rounding of the browser's clock */
const MAX_SCROLLING_FRAME_MS = 50.1
const FILE_MB = 500
/** The additional memory allowed for sending a large file */
const MAX_MEMORY_MB = 200

const chatAddress = (peer: Person) => `/#/pages/dialog/index?id=${peer.user.id}&action=0`

/** Starts to track the longest time between two frames. */
const trackFrames = (page: Page) => page.evaluate(() => {
  // Kept on the window, so that readLongestFrame can fetch it in a later call. The loop doesn't
  // stop by itself, so a page needs only one tracker.
  const noted = Object.assign(window, { longest: 0 })
  let last = performance.now()
  const next = (now: number) => {
    noted.longest = Math.max(noted.longest, now - last)
    last = now
    requestAnimationFrame(next)
  }
  requestAnimationFrame(next)
})
const readLongestFrame = (page: Page) => page.evaluate(() => (window as unknown as { longest: number }).longest)

async function pick(page: Page, tool: string, files: Parameters<FileChooser['setFiles']>[0]) {
  const button = page.getByRole('button', { name: tool, exact: true })
  // Starts to wait for the chooser before the click, or its event could be missed.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button.click()])
  await chooser.setFiles(files)
}

/** Creates a photo with random noise, so that its file is as large as that of a camera. */
async function createPhoto(page: Page): Promise<Buffer> {
  const address = await page.evaluate(() => {
    const [canvas, tile] = [Object.assign(document.createElement('canvas'), { width: 4000, height: 3000 }), document.createElement('canvas')]
    const noise = tile.getContext('2d')!.createImageData(tile.width, tile.height)
    noise.data.forEach((_, at) => noise.data[at] = at % 4 === 3 ? 255 : Math.random() * 200)
    tile.getContext('2d')!.putImageData(noise, 0, 0)
    const context = canvas.getContext('2d')!
    // Repeats the small tile over all 12 megapixels, which is much faster than computing noise for
    // each pixel.
    context.fillStyle = context.createPattern(tile, 'repeat')!
    context.fillRect(0, 0, 4000, 3000)
    // `evaluate` returns only what can be serialized, so the photo travels as a data URL. The part
    // after the comma is decoded below.
    return canvas.toDataURL('image/jpeg', 0.7)
  })
  return Buffer.from(address.split(',')[1], 'base64')
}

async function measureSendingPhoto(page: Page): Promise<Measure> {
  const folder = mkdtempSync(`${tmpdir()}/bench-photo-`)
  const file = `${folder}/photo.jpg`
  // Done before trackFrames starts, so that drawing the photo isn't counted as a long frame.
  writeFileSync(file, await createPhoto(page))
  await page.getByRole('button', { name: '更多' }).click()
  await page.waitForTimeout(1000)
  await trackFrames(page)
  await pick(page, '图片', file)
  // Waits for the picture first, because the progress bar is also hidden before the sending has
  // begun.
  await page.getByRole('button', { name: '查看图片' }).waitFor()
  await page.getByRole('progressbar', { name: '发送中' }).waitFor({ state: 'hidden' })
  rmSync(folder, { recursive: true })
  return { name: 'the longest frame while a photo of 12 megapixels is picked and sent', value: await readLongestFrame(page), yardstick: MAX_SHRINKING_FRAME_MS, limit: 1 }
}

/** Returns the memory used by this process and all processes that it started, in MB. */
function readMemory(): number {
  const rows = execFileSync('ps', ['-eo', 'pid,ppid,rss']).toString().trim().split('\n').slice(1).map(row => row.trim().split(/\s+/).map(Number))
  const family = new Set([process.pid])
  // Goes through the rows until no process is added, because a child can be listed before its
  // parent. If this process is 10 and the rows are 12 with parent 11 and 11 with parent 10, the
  // first pass adds 11, the second adds 12, and the third finds nothing new and ends the loop.
  for (let grown = 0; grown !== family.size;) {
    grown = family.size
    rows.forEach(([pid, parent]) => family.has(parent) && family.add(pid))
  }
  // `ps` reports kB. Memory that processes share is counted in each of them, so the result suits
  // comparisons better than totals.
  return rows.filter(([pid]) => family.has(pid)).reduce((sum, [, , rss]) => sum + rss, 0) / 1024
}

async function measureSendingFile(page: Page): Promise<Measure> {
  const folder = mkdtempSync(`${tmpdir()}/bench-file-`)
  const file = `${folder}/large.bin`
  writeFileSync(file, '')
  // Extends the empty file with zeros without holding 500 MB in this process, whose own memory is
  // counted too.
  truncateSync(file, FILE_MB * 1024 * 1024)
  // Doesn't open 更多 itself, so it relies on measureSendingPhoto having done so on this page.
  await page.getByRole('button', { name: '文件', exact: true }).click()
  const before = readMemory()
  let most = 0
  const watch = setInterval(() => most = Math.max(most, readMemory() - before), 100)
  try {
    await pick(page, '本地文件', file)
    await page.getByRole('button', { name: /large.bin/ }).click()
    await page.getByRole('button', { name: '文件 large.bin' }).waitFor({ timeout: 120_000 })
    await page.getByRole('img', { name: '发送中' }).waitFor({ state: 'hidden', timeout: 120_000 })
  }
  finally {
    clearInterval(watch)
    rmSync(folder, { recursive: true })
  }
  return { name: 'what a file of 500 MB takes of the memory while it is sent', value: most, yardstick: MAX_MEMORY_MB, limit: 1, unit: 'MB' }
}

/** Sends `PICTURES` different pictures from one person to another. */
function sendPictures(page: Page, from: Person, to: Person) {
  return page.evaluate(async ({ token, uid, count }) => {
    const canvas = new OffscreenCanvas(480, 360)
    const context = canvas.getContext('2d')!
    const headers = { 'access-token': token }
    for (let at = 0; at < count; at++) {
      for (let spot = 0; spot < 40; spot++) {
        // The number of the picture shifts colors and positions, so that the pictures differ. In
        // picture 1, spot 2 has the hue 69 and is drawn at 195, 122.
        context.fillStyle = `hsl(${(at * 7 + spot * 31) % 360} 60% ${30 + spot}%)`
        context.fillRect((spot * 97 + at) % 480, (spot * 61) % 360, 160, 120)
      }
      const name = `bench-${at}.jpg`
      const form = new FormData()
      form.append('file', await canvas.convertToBlob({ type: 'image/jpeg' }))
      await fetch(`/file/chat-space/${name}`, { method: 'POST', headers, body: form })
      const content = JSON.stringify({ bucket: 'chat-space', image: name, thumb: name, ow: 480, oh: 360, tw: 480, th: 360 })
      await fetch('/message', { method: 'POST', headers: { ...headers, 'content-type': 'application/json' }, body: JSON.stringify({ uid, content, format: 1 }) })
    }
  }, { token: from.token, uid: to.user.id, count: PICTURES })
}

async function measurePictureChat(page: Page): Promise<Measure[]> {
  const log = page.getByRole('log')
  await page.getByRole('button', { name: '查看图片' }).first().waitFor()
  await trackFrames(page)
  // Scrolls as fast as a finger can, up to the first picture.
  const mostPictures = await log.evaluate(async (log) => {
    let most = 0
    // Older messages may still be loading at the upper end, so only 30 frames in a row without
    // movement count as the start of the chat.
    for (let still = 0; still < 30;) {
      const before = log.scrollTop
      log.scrollTop -= 150
      await new Promise(requestAnimationFrame)
      still = log.scrollTop === before ? still + 1 : 0
      most = Math.max(most, log.querySelectorAll('img').length)
    }
    return most
  })
  return [
    { name: 'the longest frame while a chat of 2,000 pictures is scrolled from end to end', value: await readLongestFrame(page), yardstick: MAX_SCROLLING_FRAME_MS, limit: 1 },
    { name: 'the most pictures that stand in that chat at once, beside all', value: mostPictures, yardstick: PICTURES, limit: 0.25, unit: 'pictures' },
  ]
}

async function measure({ dev, openBrowserOf }: BuiltApp): Promise<Measure[]> {
  const other = await dev<Person>('/dev/user', { telephone: '13920000001', name: '林晓峰' })
  const me = await dev<Person>('/dev/user', { telephone: '13920000002', name: '陈雨', friends: [other.user.id] })
  const page = await (await openBrowserOf(me)).newPage()
  await page.goto(chatAddress(other))
  await page.getByRole('textbox', { name: '消息' }).waitFor()
  await page.waitForTimeout(2000)
  const sending = [await measureSendingPhoto(page), await measureSendingFile(page)]
  await page.close()

  const theirs = await (await openBrowserOf(other)).newPage()
  // The pictures are sent with the token of `me`. This page only provides the app's origin for the
  // relative addresses, before the chat itself is opened.
  await theirs.goto('/nothing')
  await sendPictures(theirs, me, other)
  await theirs.goto(chatAddress(me))
  await theirs.waitForTimeout(5000)
  return [...sending, ...await measurePictureChat(theirs)]
}

export default (): Promise<Measure[]> => withBuiltApp(measure)
