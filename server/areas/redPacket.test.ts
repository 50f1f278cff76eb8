/*
 * Tests red packets from splitting the total to refunding the rest, mostly through HTTP requests
 * to one test server. The tests share that server, its clock and group 1, and they run in order.
 * Changes such as a clock moved forward stay in effect for later tests, so balances are compared
 * with a value read at the start of the test.
 */
import type { TestServer } from '../testing'
import Big from 'big.js'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { get_encryption } from '@/common/account/encryption'
import { DAY_MS } from '@/common/time/time'
import { FORMAT } from '@/wire/formats'
import { MEMBER } from '@/wire/group'
import { RANDOM_SHARES, RED_PACKET_EMPTY, RED_PACKET_STATE } from '@/wire/redPacket'
import { createLinkedPlatformAccount } from '../bank/partnerAccounts'
import { getPointsBalance } from '../bank/points'
import { takenSharesOf } from '../bank/redPackets'
import { splitRandomly } from '../bank/splitRandomly'
import { getOrCreateAesKey } from '../settings'
import { addUser } from '../signIn/accounts'
import { replaceSessionOfSameKind } from '../signIn/sessions'
import { startTestServer } from '../testing'
import { groups, members } from '../world/groups'

const GROUP = 1
const OWNER = 4
/**
 * Adds with Big because sums are decimal strings, and floating point could be off by a fraction.
 * An empty list gives "0.00".
 */
const sum = (sums: readonly (string | number)[]) => sums.reduce<Big>((all, one) => all.plus(one), new Big(0)).toFixed(2)

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/**
 * Each call replaces the user's session of this kind, so a phone made earlier for the same user
 * shouldn't be kept across calls.
 */
const phoneOf = (uid: number) => server.phone(replaceSessionOfSameKind(uid, { kind: 'phone', cid: 'test', name: 'test' }))

async function send(uid: number, fields: object) {
  const phone = phoneOf(uid)
  const gfPrice = String((fields as { gfPrice: string }).gfPrice)
  // Asks the server for the price including the fee, as the request must state what the user
  // agrees to pay. The test's own fields are spread last in the request, so they override the
  // defaults.
  const { data: { gfPriceEnd } } = await phone.get(`/kvt/getGfServiceRate?gfPrice=${gfPrice}`)
  return phone.post('/redPacket/sendRedPacket', { type: RANDOM_SHARES, businessId: GROUP, remark: '', gfPricePay: gfPriceEnd, payPassword: get_encryption('123456', getOrCreateAesKey()), ...fields })
}
/**
 * The title and sender in the content are deliberately false, to see whether the server replaces
 * them. The uuid depends only on the red packet, so posting twice looks like a repeated request
 * unless a test passes another uuid.
 */
const redPacketMessage = (id: number, more: object = {}) => ({ groupId: GROUP, format: FORMAT.redPacket, content: JSON.stringify({ id, title: '假的', userInfo: { id: 1, icon: '', name: '别人' } }), uuid: `red packet ${id}`, ...more })

// Several cases leave no room for chance. 100 hundredths in 100 shares must give 1 each, and both
// 1,000,000 in 50 and 60,000 in 3 must give exactly the maximum of 20,000 each. 59,999 in 3 is one
// below that edge.
it.each([[1, 1], [100, 100], [1000, 3], [1_000_000, 50], [1_000_000, 500], [59_999, 3], [60_000, 3]])('splits %i hundredths into %i shares within the limits', (total, count) => {
  // The split is random, so a single run could miss a violated limit.
  for (let time = 0; time < 50; time++) {
    const shares = splitRandomly(total, count)
    expect([shares.length, shares.reduce((all, share) => all + share, 0)]).toEqual([count, total])
    expect(Math.min(...shares)).toBeGreaterThanOrEqual(1)
    expect(Math.max(...shares)).toBeLessThanOrEqual(20_000)
  }
})

it('gives each of a hundred shares to one member, however many ask at the same time', async () => {
  // Creates 130 users, of whom only the first 120 join the group. The last ten check that
  // outsiders get nothing.
  const people = Array.from({ length: 130 }, (_, at) => {
    const user = addUser({ name: `群友${at}`, telephone: `+86137000${String(at).padStart(5, '0')}` })
    createLinkedPlatformAccount(user)
    if (at < 120)
      members.add({ groupId: GROUP, uid: user.id, alias: '', type: MEMBER, createtime: 0 })
    return user.id
  })
  const { data: id } = await send(OWNER, { gfPrice: '500', packetNum: 100 })
  // The first user is a member, so the refusal must come from the red packet not being posted yet.
  expect((await phoneOf(people[0]).post('/redPacket/getRedPacket', { redPacketId: id })).code, 'before it is posted').not.toBe(200)
  expect((await phoneOf(OWNER).post('/message/group', redPacketMessage(id))).code).toBe(200)

  const phones = people.map(phoneOf)
  // 500 requests over 130 users are three full rounds and 110 more, so everyone asks at least
  // three times. This tests both repeated draws by one user and more takers than shares.
  const replies = await Promise.all(Array.from({ length: 500 }, async (_, at) => {
    const place = at % people.length
    return { place, code: (await phones[place].post('/redPacket/getRedPacket', { redPacketId: id })).code }
  }))
  const draws = takenSharesOf(id)
  // 100 draws by 100 different users mean that nobody got two shares, and the total shows that no
  // money was lost or added.
  expect([draws.length, new Set(draws.map(({ uid }) => uid)).size, sum(draws.map(one => one.sum))]).toEqual([100, 100, '500.00'])
  expect(replies.filter(({ place, code }) => place >= 120 && code === 200)).toEqual([])
  // At least one of the 20 members left without a share must be told that the red packet is empty.
  expect(replies.some(({ code }) => code === RED_PACKET_EMPTY)).toBe(true)
  // Taking a share only reserves it, so the balance is still zero. The points arrive once the
  // clock has moved past a day, which the last two lines check.
  expect(getPointsBalance(draws[0].uid)).toBe('0.00')
  await phoneOf(OWNER).post('/dev/clock', { ms: DAY_MS + 1000 })
  expect(sum(people.map(getPointsBalance))).toBe('500.00')
})

it('rejects other users\' red packets, and refunds what nobody took', async () => {
  // Read before sending, because sending already charges the user.
  const before = getPointsBalance(OWNER)
  const { data: shown } = await send(OWNER, { gfPrice: '10', packetNum: 3 })
  const { data: forgotten } = await send(OWNER, { gfPrice: '20', packetNum: 2, remark: '没发出去' })
  // Refused in turn: a sender who doesn't own the red packet, another group, a private chat, and
  // content that names no red packet.
  for (const refused of [
    await phoneOf(5).post('/message/group', redPacketMessage(shown)),
    await phoneOf(OWNER).post('/message/group', redPacketMessage(shown, { groupId: 2 })),
    await phoneOf(OWNER).post('/message', redPacketMessage(shown, { uid: 1 })),
    await phoneOf(OWNER).post('/message/group', redPacketMessage(shown, { content: '{}' })),
  ])
    expect(refused.code).not.toBe(200)
  const sent = await phoneOf(OWNER).post('/message/group', redPacketMessage(shown))
  // The same uuid returns the message that was already posted. With a new uuid it would be a
  // second message for the same red packet, which the next line expects to be refused.
  expect((await phoneOf(OWNER).post('/message/group', redPacketMessage(shown))).data).toBe(sent.data)
  expect((await phoneOf(OWNER).post('/message/group', redPacketMessage(shown, { uuid: 'again' }))).code).not.toBe(200)
  const { data: history } = await phoneOf(5).get(`/message/lookup/group?id=${GROUP}`)
  expect(JSON.parse(history[0].content)).toMatchObject({ id: shown, userInfo: { id: OWNER, name: '苏晴' } })

  await phoneOf(5).post('/redPacket/getRedPacket', { redPacketId: shown })
  // Shares are random, so the amount taken is read from the records for the final balance.
  const [{ sum: taken }] = takenSharesOf(shown)
  await phoneOf(OWNER).post('/dev/clock', { ms: DAY_MS + 1000 })
  // User 9 took nothing, and sees the red packet as expired although shares were left.
  expect((await phoneOf(9).get(`/redPacket/getRedIsOver?redPacketId=${shown}`)).data.userIsDraw).toBe(RED_PACKET_STATE.expired)
  expect((await phoneOf(OWNER).get('/redPacket/unposted')).data.some(({ id }: { id: number }) => id === forgotten)).toBe(false)
  // The sender gets back everything but the taken share and the fee of the red packet that was posted.
  expect(getPointsBalance(OWNER)).toBe(new Big(before).minus(taken).minus('0.1').toFixed(2))
})

it('charges nothing if the user can\'t write to the group', async () => {
  // The stored `uid` of the group does the blocking, while `OWNER` is the user who sends red
  // packets and is stopped by it. The block isn't lifted afterwards, so tests that post to this
  // group must come before this one.
  await phoneOf(groups.get(GROUP)!.uid).post(`/group/block/${GROUP}`)
  const before = getPointsBalance(OWNER)
  expect((await send(OWNER, { gfPrice: '1', packetNum: 1 })).message).toBe('全员禁言')
  expect(getPointsBalance(OWNER)).toBe(before)
})
