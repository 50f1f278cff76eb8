import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { Buffer } from 'node:buffer'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { withBuiltApp } from './builtApp'

const MOST_MS = 1000
const FRAME_MS = 1000 / 24
const WATCHED_MS = 5000
const ROUNDS = 5

/** What the microphones hear: a tone without a pause, so that the first sound is the first moment of the line */
function toneFile(folder: string): string {
  const rate = 48_000
  const file = Buffer.alloc(44 + rate * 2)
  file.write('RIFF', 0)
  file.writeUInt32LE(36 + rate * 2, 4)
  file.write('WAVEfmt ', 8)
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(rate, 24)
  file.writeUInt32LE(rate * 2, 28)
  file.writeUInt16LE(2, 32)
  file.writeUInt16LE(16, 34)
  file.write('data', 36)
  file.writeUInt32LE(rate * 2, 40)
  for (let place = 0; place < rate; place++)
    file.writeInt16LE(Math.round(12_000 * Math.sin(2 * Math.PI * 300 * place / rate)), 44 + place * 2)
  writeFileSync(`${folder}/tone.wav`, file)
  return `${folder}/tone.wav`
}

const onTop = (page: Page) => page.locator('[data-page]:not([inert])')

async function friends({ dev, browserOf }: BuiltApp, count: number) {
  const people: Person[] = []
  for (let place = 0; place < count; place++)
    people.push(await dev<Person>('/dev/user', { telephone: `138111100${count}${place}`, name: `朋友${place}`, friends: people.map(({ user }) => user.id) }))
  const pages = await Promise.all(people.map(async (person) => {
    const page = await (await browserOf(person)).newPage()
    await page.goto('/')
    await page.waitForFunction(id => localStorage.getItem(`${id}_FILLED`), person.user.id)
    return page
  }))
  return { people, pages }
}

const open = (page: Page, url: string) => page.evaluate(url => window.postMessage({ source: 'mivora-panel', type: 'open', url }, location.origin), url)

/** Resolves with the moment at which the other side is first heard. */
const firstSound = (page: Page) => page.evaluate(() => new Promise<number>((resolve) => {
  const context = new AudioContext()
  const samples = new Float32Array(256)
  const meter = context.createAnalyser()
  meter.fftSize = samples.length
  let source: MediaStreamAudioSourceNode | undefined
  const timer = setInterval(() => {
    const stream = [...document.querySelectorAll('audio')].map(({ srcObject }) => srcObject).find(one => one instanceof MediaStream)
    if (stream && !source) {
      source = context.createMediaStreamSource(stream)
      source.connect(meter)
    }
    meter.getFloatTimeDomainData(samples)
    if (!samples.some(sample => sample > 0.02))
      return
    clearInterval(timer)
    context.close()
    resolve(Date.now())
  }, 5)
}))

async function answering(app: BuiltApp): Promise<number> {
  const { people: [, { user }], pages: [caller, called] } = await friends(app, 2)
  await open(caller, `/pages/member/user_info?uid=${user.id}`)
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await onTop(caller).getByRole('button', { name: '语音通话' }).click()
    const answer = called.getByRole('alertdialog').getByRole('button', { name: '接听' })
    await answer.waitFor()
    const heard = [firstSound(caller), firstSound(called)]
    await called.waitForTimeout(500)
    const tapped = await answer.evaluate((button: HTMLElement) => {
      button.click()
      return Date.now()
    })
    times.push(Math.max(...await Promise.all(heard)) - tapped)
    await onTop(caller).getByRole('button', { name: '挂断' }).click()
    await onTop(caller).getByRole('button', { name: '语音通话' }).waitFor()
  }
  await Promise.all([caller, called].map(page => page.context().close()))
  return times.sort((one, other) => one - other)[Math.floor(ROUNDS / 2)]
}

/** The mean time between two pictures of the slowest tile on any of the phones */
async function picturesOfFour(app: BuiltApp): Promise<number> {
  const { pages } = await friends(app, 4)
  const [caller, ...others] = pages
  await open(caller, '/pages/rtc/inviteBook?type=videos')
  for (let place = 0; place < others.length; place++)
    await onTop(caller).getByRole('checkbox').nth(place).click()
  await onTop(caller).getByRole('button', { name: '确定(3)' }).click()
  await Promise.all(others.map(page => onTop(page).getByRole('button', { name: '接听' }).click()))
  await Promise.all(pages.map(page => page.waitForFunction(() => document.querySelectorAll('video').length === 4)))
  // The first seconds go into finding out what the line can carry.
  await caller.waitForTimeout(WATCHED_MS)
  const slowest = await Promise.all(pages.map(page => page.evaluate(async (duration) => {
    const tiles = [...document.querySelectorAll('video')]
    const frames = () => tiles.map(tile => tile.getVideoPlaybackQuality().totalVideoFrames)
    const [before, start] = [frames(), performance.now()]
    await new Promise(resolve => setTimeout(resolve, duration))
    const passed = performance.now() - start
    return Math.max(...frames().map((count, place) => passed / (count - before[place])))
  }, WATCHED_MS)))
  return Math.max(...slowest)
}

export default async function (): Promise<Measure[]> {
  const folder = mkdtempSync(`${tmpdir()}/bench-tone-`)
  const devices = ['--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream=fps=30', `--use-file-for-fake-audio-capture=${toneFile(folder)}`]
  try {
    return await withBuiltApp(async app => [
      { name: 'from the answer to a call until both hear each other, beside a second', value: await answering(app), yardstick: MOST_MS, limit: 1 },
      { name: 'between two pictures of the slowest tile in a video call of four, beside 24 a second', value: await picturesOfFour(app), yardstick: FRAME_MS, limit: 1 },
    ], devices)
  }
  finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
