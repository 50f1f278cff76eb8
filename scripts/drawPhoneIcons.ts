/** Draws the app icons and launch screens for Android and iOS from the logo: `npx tsx scripts/drawPhoneIcons.ts` */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import process from 'node:process'
import { chromium } from '@playwright/test'

const logo = readFileSync('public/static/logo.svg', 'utf8')
const BACKGROUND = '#f8f8f8'
/** The logo's share of an adaptive icon: so small that phones, which crop the edges, keep the whole drawing */
const SAFE_SHARE = 0.72
const SPLASH_SHARE = 0.24

const square = logo.replace('rx="28"', 'rx="0"')
const round = logo.replace('rx="28"', 'rx="60"')

/** Returns the logo to draw, its size as a share of the picture's shorter side, and the background. */
function designOf(file: string): { share: number, picture: string, ground: string } {
  if (file.includes('splash'))
    return { share: SPLASH_SHARE, picture: logo, ground: BACKGROUND }
  if (file.includes('foreground'))
    return { share: SAFE_SHARE, picture: square.replace(/<rect[^>]*>/, ''), ground: 'transparent' }
  if (file.includes('AppIcon'))
    return { share: 1, picture: square, ground: BACKGROUND }
  return { share: 1, picture: file.includes('round') ? round : logo, ground: 'transparent' }
}

/** Reads the size of a PNG from its header. */
function readPngSize(file: string) {
  const head = readFileSync(file)
  return { width: head.readUInt32BE(16), height: head.readUInt32BE(20) }
}

const FOLDERS = ['android/app/src/main/res', 'ios/App/App/Assets.xcassets']
const listPictures = (folder: string) => readdirSync(folder, { recursive: true, encoding: 'utf8' })
  .filter(file => file.endsWith('.png'))
  .map(file => join(folder, file))

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || '/usr/bin/chromium' })
const page = await browser.newPage()
for (const file of FOLDERS.flatMap(listPictures)) {
  const { share, picture, ground } = designOf(file)
  const size = readPngSize(file)
  const side = Math.round(share * Math.min(size.width, size.height))
  await page.setViewportSize(size)
  await page.setContent(`<body style="margin:0;height:100vh;display:grid;place-items:center;background:${ground}"><div style="width:${side}px;height:${side}px">${picture}</div></body>`)
  writeFileSync(file, await page.screenshot({ omitBackground: ground === 'transparent' }))
}
await browser.close()
