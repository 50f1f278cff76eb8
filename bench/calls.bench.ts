/*
 * Measures voice and video calls between browsers that play the phones, with a generated tone as
 * microphone and a fake camera. The first measurement repeats a call between two people and takes
 * the time from answering until both hear the tone. The second joins four people in a video call
 * and counts the frames of each video element. Both run one after the other with the same browser
 * arguments, and the folder of the tone is removed at the end.
 */
import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { Buffer } from 'node:buffer'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { withBuiltApp } from './builtApp'

const MAX_ANSWER_MS = 1000
const FRAME_MS = 1000 / 24
const DURATION_MS = 5000
const ROUNDS = 5

/**
 * Creates the microphone input: a continuous tone, so that the first sound marks the moment when the connection works.
 */
function createToneFile(folder: string): string {
  // One second of mono sound with 16 bits per sample: 48,000 × 2 = 96,000 bytes after a header of
  // 44. The size at offset 4 leaves out the first 8 bytes of the file, hence 36 + 96,000.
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
  // At 300 Hz a period takes exactly 160 samples, so the second ends on a whole period and can
  // repeat without a click. The peak of 12,000 out of 32,767 is about 0.37, far above the
  // threshold of 0.02 in `waitForSound`.
  for (let place = 0; place < rate; place++)
    file.writeInt16LE(Math.round(12_000 * Math.sin(2 * Math.PI * 300 * place / rate)), 44 + place * 2)
  writeFileSync(`${folder}/tone.wav`, file)
  return `${folder}/tone.wav`
}

/**
 * Leaves out inert pages, so that a button which also exists on one of them isn't matched twice.
 */
const topPage = (page: Page) => page.locator('[data-page]:not([inert])')

/**
 * Creates people one after the other, because each one names all earlier ones as friends. `count`
 * is part of the telephone number, which keeps the people of the two measurements apart.
 */
async function openFriends({ dev, openBrowserOf }: BuiltApp, count: number) {
  const people: Person[] = []
  for (let place = 0; place < count; place++)
    people.push(await dev<Person>('/dev/user', { telephone: `138111100${count}${place}`, name: `朋友${place}`, friends: people.map(({ user }) => user.id) }))
  const pages = await Promise.all(people.map(async (person) => {
    const page = await (await openBrowserOf(person)).newPage()
    await page.goto('/')
    await page.waitForFunction(id => localStorage.getItem(`${id}_FILLED`), person.user.id)
    return page
  }))
  return { people, pages }
}

const open = (page: Page, url: string) => page.evaluate(url => window.postMessage({ source: 'mivora-panel', type: 'open', url }, location.origin), url)

/** Resolves with the time at which the other person is first heard. */
const waitForSound = (page: Page) => page.evaluate(() => new Promise<number>((resolve) => {
  const context = new AudioContext()
  const samples = new Float32Array(256)
  const meter = context.createAnalyser()
  meter.fftSize = samples.length
  let source: MediaStreamAudioSourceNode | undefined
  const timer = setInterval(() => {
    const stream = [...document.querySelectorAll('audio')].map(({ srcObject }) => srcObject).find(one => one instanceof MediaStream)
    // Connects the stream once, as soon as an audio element has one. Until then the meter reads
    // silence, so the threshold can't be passed.
    if (stream && !source) {
      source = context.createMediaStreamSource(stream)
      source.connect(meter)
    }
    meter.getFloatTimeDomainData(samples)
    if (!samples.some(sample => sample > 0.02))
      return
    clearInterval(timer)
    // Each round opens a context on both phones; without this they would pile up.
    context.close()
    resolve(Date.now())
  }, 5)
}))

async function timeToAnswer(app: BuiltApp): Promise<number> {
  const { people: [, { user }], pages: [caller, called] } = await openFriends(app, 2)
  await open(caller, `/pages/member/user_info?uid=${user.id}`)
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    await topPage(caller).getByRole('button', { name: '语音通话' }).click()
    const answer = called.getByRole('alertdialog').getByRole('button', { name: '接听' })
    await answer.waitFor()
    // Both phones start listening before the call is answered, and the pause gives the listeners
    // time to be in place. Sound that came before them would be reported too late.
    const heard = [waitForSound(caller), waitForSound(called)]
    await called.waitForTimeout(500)
    const tapped = await answer.evaluate((button: HTMLElement) => {
      button.click()
      return Date.now()
    })
    // The later phone counts: heard 640 ms and 710 ms after the tap, the round takes 710 ms. All
    // browsers run on one machine, so their `Date.now()` values can be compared.
    times.push(Math.max(...await Promise.all(heard)) - tapped)
    await topPage(caller).getByRole('button', { name: '挂断' }).click()
    // The next round needs this button again, so the call has to be over on the caller's side
    // first.
    await topPage(caller).getByRole('button', { name: '语音通话' }).waitFor()
  }
  await Promise.all([caller, called].map(page => page.context().close()))
  // Takes the median: with 5 rounds, index 2 of the sorted times.
  return times.sort((one, other) => one - other)[Math.floor(ROUNDS / 2)]
}

/** Returns the mean time between two frames of the slowest video on any of the four phones. */
async function slowestVideoOfFour(app: BuiltApp): Promise<number> {
  const { pages } = await openFriends(app, 4)
  const [caller, ...others] = pages
  await open(caller, '/pages/rtc/inviteBook?type=videos')
  for (let place = 0; place < others.length; place++)
    await topPage(caller).getByRole('checkbox').nth(place).click()
  // The label contains the number of ticked people, so this also checks that all three were
  // selected.
  await topPage(caller).getByRole('button', { name: '确定(3)' }).click()
  await Promise.all(others.map(page => topPage(page).getByRole('button', { name: '接听' }).click()))
  await Promise.all(pages.map(page => page.waitForFunction(() => document.querySelectorAll('video').length === 4)))
  // WebRTC needs the first seconds to estimate the bandwidth.
  await caller.waitForTimeout(DURATION_MS)
  const slowestPerPhone = await Promise.all(pages.map(page => page.evaluate(async (duration) => {
    const tiles = [...document.querySelectorAll('video')]
    const frames = () => tiles.map(tile => tile.getVideoPlaybackQuality().totalVideoFrames)
    const [before, start] = [frames(), performance.now()]
    await new Promise(resolve => setTimeout(resolve, duration))
    const passed = performance.now() - start
    // 120 new frames in 5000 ms give 41.7 ms per frame, which just meets the yardstick. A video
    // that stands still divides by 0 and gives Infinity, so it exceeds the limit instead of going
    // unnoticed.
    return Math.max(...frames().map((count, place) => passed / (count - before[place])))
  }, DURATION_MS)))
  return Math.max(...slowestPerPhone)
}

export default async function (): Promise<Measure[]> {
  const folder = mkdtempSync(`${tmpdir()}/bench-tone-`)
  const devices = ['--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream=fps=30', `--use-file-for-fake-audio-capture=${createToneFile(folder)}`]
  try {
    // `await` matters here: without it, `finally` would delete the tone while the browsers still
    // need it.
    return await withBuiltApp(async app => [
      { name: 'from the answer to a call until both hear each other, beside a second', value: await timeToAnswer(app), yardstick: MAX_ANSWER_MS, limit: 1 },
      { name: 'between two pictures of the slowest tile in a video call of four, beside 24 a second', value: await slowestVideoOfFour(app), yardstick: FRAME_MS, limit: 1 },
    ], devices)
  }
  finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
