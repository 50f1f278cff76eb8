/** Draws the app's icons and launch screens for both phones from the logo: `npx tsx scripts/drawPhoneIcons.ts` */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import process from 'node:process'
import { chromium } from '@playwright/test'

const logo = readFileSync('public/static/logo.svg', 'utf8')
const GROUND = '#f8f8f8'
/** The part of an adaptive icon that no phone cuts off */
const SAFE = 0.72
const ON_SPLASH = 0.24

const square = logo.replace('rx="28"', 'rx="0"')
const round = logo.replace('rx="28"', 'rx="60"')

/** Width of the logo as a share of the picture's shorter side, the logo, and what lies behind it */
function look(file: string): { share: number, picture: string, ground: string } {
  if (file.includes('splash'))
    return { share: ON_SPLASH, picture: logo, ground: GROUND }
  if (file.includes('foreground'))
    return { share: SAFE, picture: square.replace(/<rect[^>]*>/, ''), ground: 'transparent' }
  if (file.includes('AppIcon'))
    return { share: 1, picture: square, ground: GROUND }
  return { share: 1, picture: file.includes('round') ? round : logo, ground: 'transparent' }
}

/** Width and height stand at a fixed place of every PNG. */
function sizeOf(file: string) {
  const head = readFileSync(file)
  return { width: head.readUInt32BE(16), height: head.readUInt32BE(20) }
}

const FOLDERS = ['android/app/src/main/res', 'ios/App/App/Assets.xcassets']
const pictures = (folder: string) => readdirSync(folder, { recursive: true, encoding: 'utf8' })
  .filter(file => file.endsWith('.png'))
  .map(file => join(folder, file))

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || '/usr/bin/chromium' })
const page = await browser.newPage()
for (const file of FOLDERS.flatMap(pictures)) {
  const { share, picture, ground } = look(file)
  const size = sizeOf(file)
  const side = Math.round(share * Math.min(size.width, size.height))
  await page.setViewportSize(size)
  await page.setContent(`<body style="margin:0;height:100vh;display:grid;place-items:center;background:${ground}"><div style="width:${side}px;height:${side}px">${picture}</div></body>`)
  writeFileSync(file, await page.screenshot({ omitBackground: ground === 'transparent' }))
}
await browser.close()
