/**
 * Takes screenshots of all pages at phone size, with the local server's test data: `npm run shots`. Words select pages
 * by address, for example `npm run shots -- dialog group`; `small` uses the smallest phone, `large` the largest font.
 * `shots/index.html` displays all of them.
 */
import type { Browser, Page } from '@playwright/test'
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import process from 'node:process'
import { pathToFileURL } from 'node:url'
import { chromium } from '@playwright/test'
import { DISPLAY_MODES, listPages, SEEDED_USER_ID, USER_POSITION } from './pages'
import { buildApp, startTestServer } from './testServer'

const FOLDER = 'shots'
const RENDER_DELAY_MS = 1000
/**
 * Limits each wait in `takeScreenshot` separately, so one page may take longer than this in total.
 */
const TIMEOUT_MS = 8_000
const MAX_NAME_LENGTH = 120

type DisplayMode = keyof typeof DISPLAY_MODES
const isDisplayMode = (word: string): word is DisplayMode => word in DISPLAY_MODES
const args = process.argv.slice(2)
/**
 * The first word that names a mode wins, and without one it's `normal`. `type` is the font
 * setting; the rest, width and height, becomes the viewport.
 */
const { type, ...viewport } = DISPLAY_MODES[args.find(isDisplayMode) ?? 'normal']
/**
 * Mode words must not filter addresses: `small dialog` selects the small phone and leaves only
 * `dialog` to search for.
 */
const words = args.filter(word => !isDisplayMode(word))

interface Shot { title: string, address: string, file: string }

/**
 * Opens the app in a browser context of its own, so that the signed-in phone and the signed-out
 * one don't share storage. Without `userId`, nobody is signed in.
 */
async function openPhone(browser: Browser, origin: string, userId?: number): Promise<Page> {
  const context = await browser.newContext({ baseURL: origin, viewport, deviceScaleFactor: 2, isMobile: true, hasTouch: true, locale: 'zh-CN', timezoneId: 'Asia/Shanghai', permissions: ['geolocation'], geolocation: USER_POSITION })
  const page = await context.newPage()
  page.on('pageerror', error => console.log(`  ! ${page.url().split('#')[1]}: ${error.message}`))
  // Init scripts run before the scripts of each new document, so the app finds the font size at
  // every load.
  await context.addInitScript(type => localStorage.setItem('page_font_size', JSON.stringify(type)), type)
  if (userId) {
    const { data } = await (await context.request.post('/dev/signIn', { data: { userId } })).json()
    // Writes the sign-in again at each load, so a page that clears it doesn't affect the next one.
    // Init scripts also run in frames, which are skipped here.
    await context.addInitScript(({ user, token }) => {
      if (window !== top)
        return
      localStorage.setItem('accessToken', JSON.stringify(token))
      localStorage.setItem('user', JSON.stringify(user))
    }, data)
  }
  // This first load also gives the page the URL from which `takeScreenshot` reads the origin.
  await page.goto('/')
  await page.waitForTimeout(RENDER_DELAY_MS * 3)
  return page
}

/**
 * Shared by both phones. The route is behind the `#`, and a change there alone would not load a
 * new document, so the number before it has to differ each time.
 */
let shotCount = 0

/**
 * Throws if the page doesn't appear in time; `takeAll` catches that.
 */
async function takeScreenshot(page: Page, path: string, query: string): Promise<string> {
  // Loads a new document for each page, so that no page depends on the previous one.
  const ownQuery = query.replace('ORIGIN', encodeURIComponent(new URL(page.url()).origin))
  await page.goto(`/?shot=${++shotCount}#/${path}${ownQuery && `?${ownQuery}`}`)
  await page.locator(`[data-page="${path}"]:not([inert]) .scroller > *`).first().waitFor({ state: 'attached', timeout: TIMEOUT_MS })
  // A page that keeps loading is still captured, since the timeout is ignored here.
  await page.getByRole('status', { name: '加载中' }).first().waitFor({ state: 'hidden', timeout: TIMEOUT_MS }).catch(() => {})
  await page.waitForTimeout(RENDER_DELAY_MS)
  // `pages/dialog/index` with `id=2&action=0` becomes `dialog_index-id_2_action_0.png`. The
  // original query is used, so the name keeps `ORIGIN` instead of a port that changes with each
  // run.
  const file = `${[path.replace('pages/', ''), query].filter(Boolean).join('-').replace(/[^\w-]+/g, '_').slice(0, MAX_NAME_LENGTH)}.png`
  await page.screenshot({ path: join(FOLDER, file) })
  return file
}

function createOverview(shots: Shot[]): string {
  const figures = shots.map(({ title, address, file }) =>
    `<figure><a href="${file}"><img src="${file}" loading="lazy" alt=""></a><figcaption><b>${title}</b>${address}</figcaption></figure>`)
  return `<!doctype html>
<html lang="zh-Hans">
<meta charset="utf-8">
<title>Mivora</title>
<style>
body { display: grid; grid-template-columns: repeat(auto-fill, minmax(220px, 1fr)); gap: 24px 16px; margin: 24px; background: #eceff0; font: 12px/1.5 system-ui, sans-serif; color: #666 }
figure { margin: 0; overflow-wrap: anywhere }
img { display: block; width: 100%; border-radius: 16px; box-shadow: 0 2px 12px rgb(0 0 0 / 12%) }
b { display: block; margin-top: 8px; color: #0f1015; font-size: 14px }
</style>
${figures.join('\n')}
</html>
`
}

/**
 * Captures the pages one after another, because they share the two phones. A page that fails is
 * logged and left out of the result, and the others continue.
 */
async function takeAll(browser: Browser, origin: string): Promise<Shot[]> {
  const signedIn = await openPhone(browser, origin, SEEDED_USER_ID)
  const stranger = await openPhone(browser, origin)
  const wanted = listPages().filter(({ address }) => !words.length || words.some(word => address.includes(word)))
  const shots: Shot[] = []
  for (const { path, query, title, address, withoutSignIn } of wanted) {
    try {
      shots.push({ title, address, file: await takeScreenshot(withoutSignIn ? stranger : signedIn, path, query) })
      console.log(`  ${address}`)
    }
    catch (error) {
      console.log(`  ! ${address}: ${(error as Error).message.split('\n')[0]}`)
    }
  }
  return shots
}

mkdirSync(FOLDER, { recursive: true })
// Removes the pictures of earlier runs, which the new index wouldn't list.
readdirSync(FOLDER).forEach(file => rmSync(join(FOLDER, file), { recursive: true }))
const dist = mkdtempSync(join(tmpdir(), 'mivora-shots-'))
await buildApp(dist)
const { origin, stop } = await startTestServer(dist)
const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM || '/usr/bin/chromium',
  args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
})
try {
  const shots = await takeAll(browser, origin)
  writeFileSync(join(FOLDER, 'index.html'), createOverview(shots))
  const wall = await browser.newPage({ viewport: { width: 1920, height: 1000 } })
  await wall.goto(pathToFileURL(join(FOLDER, 'index.html')).href)
  // Lazy images outside the viewport might still be missing in the full-page picture, so all are
  // loaded and decoded first.
  await wall.locator('img').evaluateAll(images => Promise.all(images.map((image) => {
    const picture = image as HTMLImageElement
    picture.loading = 'eager'
    return picture.decode()
  })))
  await wall.screenshot({ path: join(FOLDER, 'overview.png'), fullPage: true })
  console.log(`${shots.length} pages in ${relative('.', join(FOLDER, 'index.html'))}`)
}
finally {
  await browser.close()
  await stop()
  // Comes last, because the server uses this folder until it has stopped.
  rmSync(dist, { recursive: true })
}
