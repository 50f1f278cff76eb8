/*
 * Lets several simulated users buy things at the same time over an unreliable network, then
 * compares the server's books with what the app has shown. The purchases come from the trials,
 * which both pay and check their own results. The flag `calm` is shared by the replaced `fetch`
 * and the replaced delivery of payment results: faults occur only while it is false, which is
 * during the purchases, not during setup or the final checks.
 */
import type { TestServer } from '../../../server/testing'
import type { Packet } from '../../../server/world/messages'
import type { PaymentTrial } from './testing'
import Big from 'big.js'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { moneyLog, payments } from '../../../server/bank/payments'
import { getPointsBalance, pointsLogOf } from '../../../server/bank/points'
import { channel } from '../../../server/channel'
import { startTestServer } from '../../../server/testing'
import { members } from '../../../server/world/groups'
import { createSeededRandom, Payer } from './testing'

const PAYMENTS = 1000
const PEOPLE = 8
const POINTS = 100_000
/** Timers run this many times faster. */
const SPEED_UP = 100
/**
 * The test's name contains the seed; setting FAULT_SEED to it repeats the sequence of random
 * numbers, though concurrent requests may still use them in another order.
 */
const seed = Number(process.env.FAULT_SEED ?? Math.floor(Math.random() * 2 ** 31))
const given = createSeededRandom(seed)
const { random, chance } = given

const trials = Object.values(import.meta.glob<{ trial: PaymentTrial }>('./trials/*/testing.ts', { eager: true })).map(({ trial }) => trial)
const payers = new Map<number, Payer>()
/**
 * Kept before the global is replaced, so that `wait` and the simulated delays run in real
 * milliseconds.
 */
const originalSetTimeout = setTimeout
const wait = (ms: number) => new Promise(resolve => originalSetTimeout(resolve, ms))
let calm = true
let server: TestServer

/** Loses or repeats requests, and loses responses. */
const unreliableFetch = (good: typeof fetch): typeof fetch => async (address, options) => {
  const ofApp = !!options?.headers && 'x-app-type' in options.headers && !calm
  if (ofApp && chance(0.08))
    throw new TypeError('request lost')
  // The copy is sent up to 30 ms later, while the original goes out at once. Nobody awaits it, so
  // its errors are swallowed here.
  if (ofApp && chance(0.05))
    originalSetTimeout(() => good(address, options).catch(() => {}), random() * 30)
  const reply = await good(address, options)
  // Thrown after the server has answered: to the app this looks like a lost request, although the
  // purchase may have been made.
  if (ofApp && chance(0.08))
    throw new TypeError('answer lost')
  return reply
}

beforeAll(async () => {
  server = await startTestServer()
  vi.stubEnv('VITE_BASE_URL', server.origin())
  vi.stubEnv('VITE_SHOP_URL', `${server.origin()}/shop`)
  vi.stubGlobal('fetch', unreliableFetch(fetch))
  // A delay of 30,000 ms lasts 300 ms.
  vi.stubGlobal('setTimeout', (work: () => void, ms = 0, ...given: unknown[]) => originalSetTimeout(work, ms / SPEED_UP, ...given as []))
  const deliver = channel.deliver
  /** Delivers payment results late, twice, out of order, or never. */
  vi.spyOn(channel, 'deliver').mockImplementation((uid: number, packet: Packet, from) => {
    const payer = payers.get(uid)
    if (!payer)
      return deliver(uid, packet, from)
    // Gives 0, 1 or 2 deliveries: 0.2 becomes 0, 0.5 becomes 1 and 0.9 becomes 2. Each has its own
    // delay, so a later packet can overtake an earlier one.
    const times = calm ? 1 : Math.floor(random() * 3)
    for (let time = 0; time < times; time++)
      originalSetTimeout(() => payer.receive(packet as never), random() * 40)
  })
})
afterAll(() => {
  vi.unstubAllGlobals()
  return server.close()
})

/** Ignores a failed purchase: the simulated user continues with another one. */
const giveUp = () => {}

it(`charges money and points once and delivers every purchase, whatever fails (FAULT_SEED=${seed})`, async () => {
  const phone = server.phone()
  for (let place = 0; place < PEOPLE; place++) {
    const { data } = await phone.post('/dev/user', { telephone: String(13700000001 + place), name: `付款人${place}`, points: POINTS })
    const payer = new Payer(data.user, data.token, given, server.origin())
    await phone.post('/dev/purse', { userId: data.user.id, card: `622${String(place).repeat(16)}` })
    payers.set(data.user.id, payer)
    await payer.start()
  }
  const people = [...payers.keys()]
  people.forEach(uid => members.add({ groupId: 1, uid, type: 0, alias: '', createtime: 0 }))
  calm = false
  await Promise.all([...payers.values()].map(async (payer) => {
    for (let count = 0; count < PAYMENTS / PEOPLE; count++) {
      // The handler is attached at once, because the branch below doesn't await the payment, and
      // its rejection would otherwise be unhandled.
      const payment = given.oneOf(trials).pay(payer).catch(giveUp)
      if (chance(0.03)) {
        await wait(random() * 20)
        // Starts the payer again while the payment may still be running.
        await payer.start()
      }
      else {
        await payment
      }
    }
  }))

  calm = true
  // Advances the server's clock, so that late payments arrive and unclaimed shares of red packets are returned.
  await phone.post('/dev/clock', { ms: 49 * 3600_000 })
  for (const payer of payers.values()) {
    payer.app.appEvents.emitAppEvent('appShow')
    for (const trial of trials)
      await trial.check(payer)
  }

  // Adds up what was kept for an order: lines of type 1 count as income, type 2 as money given
  // back, others not at all. 30 in and 10 back give "20.00".
  const kept = (number: string) => moneyLog.all().filter(line => line.number === number).reduce((sum, { type, sum: amount }) => type === 1 ? sum.plus(amount) : type === 2 ? sum.minus(amount) : sum, new Big(0)).toFixed(2)
  // An order that isn't paid must have kept nothing, even if money arrived for it. The number is
  // compared too, so that a failure names the order.
  for (const { number, state, sum, returned } of payments.all())
    expect([number, kept(number)]).toEqual([number, state === 'paid' ? new Big(sum).minus(returned).toFixed(2) : '0.00'])
  const allPaid = payments.all().filter(({ state }) => state === 'paid')
  // Without a minimum, here more than 100 paid orders, the test would also pass if nearly every
  // purchase failed.
  expect(allPaid.length).toBeGreaterThan(PAYMENTS / 10)
  expect(allPaid.map(({ area }) => area)).toEqual(expect.arrayContaining(['goods', 'memberships', 'trainTickets']))
  for (const [uid, payer] of payers) {
    // The log's sums are signed, so the starting points plus all of them must equal the balance.
    const moved = pointsLogOf(uid).reduce((sum, line) => sum.plus(line.sum), new Big(POINTS))
    expect(getPointsBalance(uid)).toBe(moved.toFixed(2))
    await vi.waitFor(() => {
      // While one payment is running, the app doesn't check the others.
      payer.app.appEvents.emitAppEvent('appShow')
      // Read again on every attempt, since the state of an order may still change while waiting.
      const paid = payments.all().filter(one => one.uid === uid && one.state === 'paid').map(({ number }) => number)
      expect([...payer.shownPaid].sort()).toEqual(paid.sort())
    }, { timeout: 20_000, interval: 200 })
  }
}, 120_000)
