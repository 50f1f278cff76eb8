/*
 * Tests the daily advertisement task and the check-in through requests to a test server, from
 * starting an advertisement to its reward. The tests share the server and its clock, which they
 * move forward instead of waiting, so each creates its own user.
 */
import type { AdTicket, SignInfo, TaskProgress } from '@/wire/advertisement'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startOfChinaDay } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { MIN_AD_MS } from '@/wire/advertisement'
import { getPointsBalance } from '../bank/points'
import { advanceClock, now } from '../clock'
import { startTestServer } from '../testing'
import { linkedPartnerOf } from '../world/partners'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => void (server = await startTestServer()))
afterAll(() => server.close())

it('rewards five advertisements for each device and fifteen for each user, watched one after another', async () => {
  const { data: { user, token } } = await server.phone().post('/dev/user', { telephone: '13700009201', points: 0 })
  const phone = server.phone(token)
  const userId = linkedPartnerOf('kvt', user.id)!.username
  const begin = async (device: string) => (await phone.post<AdTicket | undefined>('/advertisement/start', { slot: 'task', userId, extra: device })).data?.ticket
  const end = async (ticket?: string) => (await phone.post('/advertisement/watched', { ticket })).code === 200

  // Each start removes the viewing before it, so only the third ticket still exists. The clock
  // moves on before the first is redeemed, so that the refusals don't come from watching too
  // briefly.
  const together = [await begin('a'), await begin('b'), await begin('c')]
  advanceClock(MIN_AD_MS)
  expect([await end(together[0]), await end(together[1]), await end(together[2])]).toEqual([false, false, true])

  /** Users who have reached the daily limit of rewards are told before the advertisement, not afterwards. */
  const watch = async (device: string) => {
    const ticket = await begin(device)
    advanceClock(MIN_AD_MS)
    // A refused start gives no ticket; a ticket that exists but earns nothing fails the test.
    return await end(ticket) || expect(ticket).toBeUndefined()
  }
  const progress = async (device: string) => (await phone.get<TaskProgress>(`/kvt/taskProgress?deviceId=${device}`)).data
  for (let times = 0; times < 6; times++)
    await watch('a')
  // Device `a` earned 5 × 0.5 before its sixth start was refused, and device `c` earned 0.5 above:
  // 3.00 together.
  expect([await progress('a'), getPointsBalance(user.id)]).toMatchObject([{ maxTimes: 5, times: 5, flag: true }, '3.00'])
  // Six views count so far, so the first nine invented devices earn points and the other eleven
  // are refused: 15 × 0.5 = 7.50.
  for (let device = 0; device < 20; device++)
    await watch(`invented ${device}`)
  // `maxTimes: 1` tells the app that the user has reached the daily limit, so that nobody watches for nothing.
  expect([await progress('another'), getPointsBalance(user.id)]).toMatchObject([{ maxTimes: 1, times: 0 }, '7.50'])
})

it('counts a check-in for the day on which its advertisement started', async () => {
  const { data: { user, token } } = await server.phone().post('/dev/user', { telephone: '13700009202' })
  const phone = server.phone(token)
  const info = async () => (await phone.get<SignInfo>('/userSign/userSignInfo')).data
  const untilMidnight = () => startOfChinaDay(now()) + DAY_MS - now()
  // Half of the advertisement falls before midnight and half after.
  advanceClock(untilMidnight() - MIN_AD_MS / 2)
  const { data } = await phone.post<AdTicket>('/advertisement/start', { slot: 'signIn', userId: user.userKey })
  advanceClock(MIN_AD_MS)
  expect((await phone.post('/advertisement/watched', { ticket: data.ticket })).code).toBe(200)
  // The new day has no check-in yet, but yesterday's keeps the streak at 1. Counting the day of
  // the reward would make `isSign` true.
  expect(await info()).toEqual({ isSign: false, count: 1 })
})
