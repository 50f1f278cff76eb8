/*
 * Drives the app's API modules against a local server that can be told to lose, drop, delay or
 * refuse requests, and checks that a repeated write ends in the state the user wanted, without a
 * second record or payment. The setup functions `somebody` and `pair` create a user per test and
 * return two ways in: the app on a `Device`, which is under test, and the raw client `phone`,
 * which arms faults and reads the server's state past the app. A test arms a fault, calls an app
 * function, calls it again and compares counts from before and after. The server is shared, so
 * tests rely on their own telephone numbers, on differences instead of totals, and on setting the
 * `/dev/plain` switch themselves.
 */
import type { TestServer } from '../../server/testing'
import type { NewDynamic } from '@/wire/dynamics'
import type { Sku } from '@/wire/shop'
import type { TrainOrder } from '@/wire/trains'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { formatChinaDate } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { Device, startLocalServerForApps } from '@/messaging/testing'
import { POST_VISIBILITY } from '@/wire/dynamics'
import { REQUEST_PENDING } from '@/wire/friend'
import { COMMENT, MOMENT_TYPE, VISIBLE_TO_FRIENDS } from '@/wire/moment'
import { AFTER_SALE_STATUS } from '@/wire/shop'
import { SEAT_TYPE, TICKET_CHANGE_STATE, TRAIN_ORDER_STATUS, TRAIN_PAYMENT_TYPE } from '@/wire/trains'
import { acceptOrRefundPayment } from '../../server/bank/payments'
import { complaintReasonsFor, complaints as filedComplaints } from '../../server/world/complaints'
import { meetings as bookedMeetings } from '../../server/world/meetings'
import { afterSalesOf } from '../../server/world/shop/orders'

/**
 * One server serves the whole run, so complaints, reviews and the moved clock carry over from test
 * to test. Its modules are also imported directly, which lets tests look at its records and settle
 * payments without a request.
 */
let server: TestServer
beforeAll(async () => server = await startLocalServerForApps())
afterAll(() => server.close())

/** Creates a user with a friend, a post, a moment and a group, and the API signed in as that user. */
async function somebody(number: number) {
  // Friends 2 and 3 are needed further on: 2 is the chat partner and the new owner of a group,
  // both become group members, and 3 is the friend who gets deleted.
  const { data: { user, token } } = await server.phone().post('/dev/user', { telephone: String(number), name: '安娜', friends: [2, 3] })
  const phone = server.phone(token)
  const app = await new Device(user, token).start()
  const api = {
    dynamics: await import('./dynamics'),
    comments: await import('./dynamicComment'),
    moments: await import('./moment'),
    groups: await import('./group'),
    friends: await import('./friend'),
    messages: await import('./message'),
    notes: await import('./note'),
  }
  // The readers below go through `phone` and not through the app, so looking at the state can't
  // influence what the app remembers about an unanswered attempt.
  const read = async (path: string) => (await phone.get(path)).data
  const dynamics = async () => (await read('/momentNew/meList?currentPage=1')).content
  const moments = () => read('/moment/list/me/0')
  const groups = async () => (await read('/account/data/second')).groupList
  const chat = () => read('/message/lookup/p2p?id=2')
  const comments = async (id: number) => (await read(`/momentCommentNew/commentList?momentId=${id}&currentPage=1`)).content

  const dynamic: NewDynamic = { text: '山顶', content: [], type: 'arr', visibleType: POST_VISIBILITY.everybody, userList: [], lng: '', lat: '', address: '', addressName: '', cityName: '' }
  const moment = { type: MOMENT_TYPE.text, text: '早安', metadata: '{}', visibleType: VISIBLE_TO_FRIENDS } as const
  await api.dynamics.publishDynamic(dynamic)
  await api.moments.postPubFz(moment)
  await api.groups.createGroup('散步', [2])
  await api.groups.createGroup('读书', [2, 3])
  await api.messages.sendMsg({ uid: 2, content: '在吗', format: 0 })
  await api.notes.collect({ format: 0, content: '记住', extra: '' })
  const [{ id: post }] = await dynamics()
  const [{ id: mine }] = await moments()
  // The groups are taken from the end of the list: with two groups in order of creation, `group`
  // is the second one, with members 2 and 3, and `other` the first, with member 2.
  const [{ id: group }, { id: other }] = (await groups()).toReversed()
  await api.comments.publishComment({ momentId: post, parentId: '', content: '好看', type: 0, recoverUid: '', commentId: '' })
  const [{ id: comment }] = await comments(post)
  await api.moments.sendFzCom({ momentId: mine, type: COMMENT, content: '早' })
  // Likes and comments of a moment share one `commentList`, which is why the step for a like
  // counts entries. A moment that is gone yields an empty list instead of an error.
  const entries = async () => (await moments()).find(({ id }: { id: number }) => id === mine)?.commentList ?? []
  const ownPost = async () => (await dynamics()).find(({ id }: { id: number }) => id === post)
  const [{ id: entry }] = await entries()
  const [{ id: message }] = await chat()
  const [{ id: note }] = await read('/note/list')
  // Makes the user an ordinary member of `other`, so that leaving is tried there, while `group`
  // stays their own for the notice, the new name and the disbanding. User 2 can take over because
  // the group was created with them.
  await phone.post(`/group/transfer/${other}`, { uid: 2 })
  // Two requests from different people are needed, because accepting uses up the one from 11 and
  // refusing the one from 12.
  for (const userId of [11, 12]) {
    const asker = server.phone((await phone.post('/dev/signIn', { userId })).data.token)
    await asker.post('/friend/apply/0', { id: user.id, message: '你好' })
  }
  // Counts by state and not by length, so that an answered request lowers the number by one even
  // if it stays in the list.
  const asking = async () => (await read('/newFriend/list')).content.filter(({ state }: { state: number }) => state === REQUEST_PENDING)

  // Takes the reader and not a finished list, so that each call of the resulting function fetches
  // the present state.
  const size = (list: () => Promise<unknown[]>) => async () => (await list()).length
  return { app, phone, size, read, dynamics, moments, groups, asking, chat, comments, entries, ownPost, api, dynamic, moment, post, mine, group, other, comment, entry, message, note }
}

type Somebody = Awaited<ReturnType<typeof somebody>>
/**
 * `path` selects the request that the fault hits and can be just the start of its path: '/group'
 * stands for the new name, which arrives at `/group/<id>/name`. `change` is the expected
 * difference of `count` after both calls of `act` together. The notice and the name count logged
 * requests, because setting the same text twice leaves the same state as setting it once.
 */
type Step = [what: string, path: string, act: (me: Somebody) => Promise<unknown>, count: (me: Somebody) => Promise<number>, change: number]

/** Writes that only an idempotency key can tell from a repeated action */
const MAKING: Step[] = [
  ['a like of a moment', '/comment/praise', me => me.api.moments.praiseFzCom(me.mine), me => me.size(me.entries)(), 1],
  ['a message', '/message', me => me.api.messages.sendMsg({ uid: 2, content: '到了吗', format: 0, uuid: 'row 1' }), me => me.size(me.chat)(), 1],
]

/** Deletions and announcements, which must not repeat even if the server ignores idempotency keys */
const TAKING: Step[] = [
  ['a notice to a group', '/group/notice', me => me.api.groups.editGroupNotice(me.group, '周日见'), me => me.size(() => me.read('/dev/requests?path=/group/notice'))(), 1],
  ['a new name of a group', '/group', me => me.api.groups.editGroupName(me.group, '周日'), me => me.size(() => me.read(`/dev/requests?path=/group/${me.group}/name`))(), 1],
  ['a recalled message', '/message/revoke', me => me.api.messages.revokeMsg(me.message, '0', { type: 'user', id: 2 }), me => me.size(me.chat)(), -1],
  ['a deleted comment on a post', '/momentCommentNew/delComment', me => me.api.comments.momentCommentNewDelComment(me.comment, me.post), me => me.size(() => me.comments(me.post))(), -1],
  ['a deleted post', '/momentNew/delMomentNew', me => me.api.dynamics.momentNewDelMomentNew(me.post), me => me.size(me.dynamics)(), -1],
  ['a deleted comment on a moment', '/comment', me => me.api.moments.delFzCom(me.entry, me.mine), me => me.size(me.entries)(), -1],
  ['a deleted moment', '/moment', me => me.api.moments.delPubFz(me.mine), me => me.size(me.moments)(), -1],
  ['a group that was left', '/group/member/quit', me => me.api.groups.quitGroup(me.other), me => me.size(me.groups)(), -1],
  ['a disbanded group', '/group', me => me.api.groups.disbandGroup(me.group), me => me.size(me.groups)(), -1],
  ['a deleted friend', '/friend', me => me.api.friends.deleteFriend(3), async me => (await me.read('/account/data')).friendList.length, -1],
  ['an accepted friend', '/friend/accept', me => me.api.friends.agreeFriend(11, ''), me => me.size(me.asking)(), -1],
  ['a refused one', '/friend/refuse', me => me.api.friends.friendRefuse(12), me => me.size(me.asking)(), -1],
  ['a deleted favourite', '/note', me => me.api.notes.delCollect(me.note), me => me.size(() => me.read('/note/list'))(), -1],
]

// The plain server gets no `MAKING` steps, because without keys a second like or message can't be
// told from a repeated one. Each row has its own telephone number and so starts with a fresh user.
it.each([
  ['a server that knows requests again', 13700007001, false, [...MAKING, ...TAKING]],
  ['a server that takes each request for a new one', 13700007002, true, TAKING],
])('doesn\'t repeat a write that is retried after a lost response, with %s', async (_, number, isPlain, steps) => {
  const me = await somebody(number)
  // Has to follow the setup and is sent for both rows, so that the mode doesn't depend on what an
  // earlier test has left.
  await me.phone.post('/dev/plain', { on: isPlain })
  const seen: unknown[] = []
  // The steps share one user, so their order matters: a comment is deleted before the post or
  // moment that holds it, and a group gets its notice and name before it is disbanded.
  for (const [what, path, act, count] of steps) {
    const before = await count(me)
    // With 'lose' the server carries the request out and the answer goes missing; with 'drop',
    // used further down, the request never arrives. The first call therefore fails although its
    // work is done.
    await me.phone.post('/dev/fault', { path, mode: 'lose' })
    const first = await act(me).then(() => 'answered', () => 'lost')
    // Keeps the error's message instead of throwing. A retry that is refused because the record is
    // already gone then shows up next to the name of its step.
    const second = await act(me).then(() => 'done', (error: Error) => error.message)
    // For a deleted favourite the list goes from 1 to 0, which gives ['a deleted favourite',
    // 'lost', 'done', -1]. A message that was stored twice would give 2 instead of 1.
    seen.push([what, first, second, await count(me) - before])
  }
  await me.app.stopMessaging()
  // Compares everything in one go, so that a failure lists each step that deviates and not just
  // the first.
  expect(seen).toEqual(steps.map(([what, , , , change]) => [what, 'lost', 'done', change]))
}, 90_000)

/**
 * Both the user's position and the other user's search use this point, so distance can't keep one
 * from finding the other.
 */
const HOME = { lng: 120.1, lat: 30.2 }
const PAY_PASSWORD = '123456'
const MERCHANT = 2

/** Creates a user with points, whose app can be restarted, and a second user. */
async function pair(number: number, isPlain = false) {
  const { data: { user, token } } = await server.phone().post('/dev/user', { telephone: String(number), password: 'abcd1234', name: '安娜', friends: [2, 3] })
  // Takes the next telephone number as well, so tests that call `pair` must leave a gap: the one
  // ending in 021 also uses 022, and its second row starts at 023.
  const { data: other } = await server.phone().post('/dev/user', { telephone: String(number + 1), name: '小波', friends: [] })
  const [phone, bo] = [server.phone(token), server.phone(other.token)]
  await phone.post('/dev/purse', { userId: user.id, points: 1000 })
  // Sent even when `isPlain` is false, because the switch would otherwise keep the value from the
  // test before.
  await phone.post('/dev/plain', { on: isPlain })
  // Returned without being started. A test can stop the app and call `start()` on the same device
  // again, and what the app has stored there survives, as the restarts in the payment test
  // require.
  const device = new Device(user, token)
  // Arms the fault and then runs `act` under it. Any rejection is reported as 'lost', whatever its
  // reason, so a caller who must be sure that the call failed compares the result. With the mode
  // 'drop' the result is the same word, but the server has done nothing.
  const lose = async (path: string, act: () => Promise<unknown>, mode = 'lose') => {
    await phone.post('/dev/fault', { path, mode })
    return act().then(() => 'answered', () => 'lost')
  }
  const read = async (path: string) => (await phone.get(path)).data
  const purse = () => read(`/dev/purse?userId=${user.id}`)
  return { user, other: other.user, phone, bo, device, lose, read, purse }
}

it('applies the latest setting and shows the true state after lost responses', async () => {
  const { other, phone, bo, device, lose, read } = await pair(13700007003)
  const app = await device.start()
  const [friends, near, dynamics] = [await import('./friend'), await import('./near'), await import('./dynamics')]
  const { setFriendRequestWayAllowed } = await import('@/features/profile/ownProfile')

  const blocked = async () => (await read('/friend/getBlackList')).myBlackList.length
  const ways = { block: () => friends.addBlackList(3), unblock: () => friends.deleteBlackList(3) }
  // The sequence is act (lost), undo, act again, and the last one has to win. If the second `act`
  // were taken for a repeat of the first and skipped, or answered from the stored reply, blocking
  // would end with 0 instead of 1. The second round starts with user 3 still blocked from the
  // first and has to end with 0.
  for (const [act, undo, wanted] of [[ways.block, ways.unblock, 1], [ways.unblock, ways.block, 0]] as const) {
    await lose('/friend/blacklist', act)
    await undo()
    await act()
    expect(await blocked()).toBe(wanted)
  }

  // The second user searches, because the question is what others get to see and not what the app
  // believes about its own position.
  const seen = async () => (await bo.post('/near/searchNearby', { ...HOME, gender: '' })).data.map(({ name }: { name: string }) => name)
  await near.searchNearby({ ...HOME, gender: '' })
  expect(await seen(), 'the position stands').toContain('安娜')
  await lose('/near/delUserPoint', near.delUserPoint)
  // Puts the position back after a deletion that did reach the server. The next deletion is
  // therefore a new one and must really be sent, or the user would stay visible.
  await near.searchNearby({ ...HOME, gender: '' })
  await near.delUserPoint()
  expect(await seen(), 'the position is cleared').not.toContain('安娜')

  const ask = () => friends.applyFriend({ id: other.id, userKey: other.userKey, groupId: 0, message: '你好', ...HOME })
  const asked = async () => (await bo.get('/newFriend/list')).data.content[0].state
  await lose('/friend/apply', ask)
  // The lost request did arrive, so it can be refused. Asking once more after a refusal must
  // create a pending request again and not be mistaken for the unanswered first attempt.
  await bo.post('/friend/refuse', { uid: device.user.id })
  await ask()
  expect(await asked(), 'the request arrives again').toBe(REQUEST_PENDING)

  const [post] = (await dynamics.momentNewOtherUserList(2, 1)).content!
  const like = (wanted: boolean) => dynamics.momentNewLikeGiveLike(post.id, wanted)
  const isLiked = async () => (await read(`/momentNew/dynamicOperateSeveral?momentId=${post.id}`)).isLike
  // Arms the fault without `lose`, because this call is meant to succeed: the answer to the like
  // is lost, but the app reads the state afterwards and returns that.
  await phone.post('/dev/fault', { path: '/momentNewLike/giveLike', mode: 'lose' })
  expect((await like(true)).isLike, 'it is looked up at once').toBe(true)
  // Two faults on different paths are pending at once here. The look-up fails as well, so the app
  // can't learn the outcome and the call is reported as lost. The next tap must find that the like
  // is already gone and leave it off.
  await phone.post('/dev/fault', { path: '/momentNew/dynamicOperateSeveral', mode: 'drop' })
  expect(await lose('/momentNewLike/giveLike', () => like(false))).toBe('lost')
  expect((await like(false)).isLike, 'or before the next tap').toBe(false)
  expect(await isLiked()).toBe(false)
  await phone.post('/dev/fault', { path: '/momentNewLike/giveLike', mode: 'drop' })
  // This like never reached the server, so the look-up truthfully gives false although true was
  // asked for. The caller gets the real state and no error.
  expect((await like(true)).isLike, 'it never arrived').toBe(false)

  // The stored flag is the reverse of the argument: `setFriendRequestWayAllowed('phoneAdd',
  // false)` leads to `phoneAdd` 1, which means hidden.
  const hides = async () => (await read('/user/getUserInfo')).phoneAdd === 1
  await lose('/friend/setPhoneAdd', () => setFriendRequestWayAllowed('phoneAdd', false))
  // Checks both sides, because the app's copy of the user has to agree with the server even though
  // no answer arrived.
  expect([await hides(), app.user.user?.phoneAdd], 'the switch stays').toEqual([true, 1])
  // Switches back and forth once more. The last call has the same arguments as the lost one and
  // still has to take effect.
  await setFriendRequestWayAllowed('phoneAdd', true)
  await setFriendRequestWayAllowed('phoneAdd', false)
  expect(await hides()).toBe(true)
  await app.stopMessaging()
}, 60_000)

it('checks whether a write has worked before reporting a refusal', async () => {
  const { phone, device, lose, read } = await pair(13700007011)
  const app = await device.start()
  const [user, groups] = [await import('./user'), await import('./group')]
  // Once the first attempt has worked, the old password is wrong, so a plain repeat would be
  // refused. The repeat has to succeed because the new password is already in force.
  const change = () => user.editPass('abcd1234', 'efgh5678')
  expect(await lose('/user/password', change)).toBe('lost')
  await change()
  // Here the old password is wrong and the new one isn't in force either, so the refusal is
  // genuine and has to reach the caller.
  await expect(user.editPass('abcd1234', 'other123')).rejects.toThrow('密码')

  const { data: group } = await groups.createGroup('散步', [2, 3])
  expect(await lose('/group/transfer', () => groups.transfer(group, 2))).toBe('lost')
  // After the lost transfer the user no longer owns the group and may not transfer it. Naming the
  // same new owner again counts as success, while naming user 3 is refused and leaves user 2 as
  // the owner.
  await groups.transfer(group, 2)
  await expect(groups.transfer(group, 3)).rejects.toThrow('只有群主可以操作')
  expect((await read(`/group/${group}`)).uid).toBe(2)

  const notes = await import('./note')
  const collect = () => notes.collect({ format: 0, content: '记住', extra: '' })
  // The favourite is stored now, but the app doesn't know it.
  await lose('/note', collect)
  // The single rejected `collect()` has to use up both refusals, or the one left over would hit
  // the next `collect()`, which must succeed.
  await phone.post('/dev/fault', { path: '/note', times: 2, mode: 'refuse', message: '请稍后再试' })
  await expect(collect()).rejects.toThrow('请稍后再试')
  await collect()
  const [{ id }, ...others] = await read('/note/list')
  // The refused call must not wipe out the memory of the lost one. If it did, the last `collect()`
  // would store a second favourite and `others` would have an entry.
  expect(others, 'a refusal says nothing of the try before it').toEqual([])
  // The deletion never arrives, so the favourite still exists when the next attempt is refused.
  // The app may report success just when the record is gone, so here the refusal has to come
  // through.
  await lose('/note', () => notes.delCollect(id), 'drop')
  await phone.post('/dev/fault', { path: '/note', mode: 'refuse', message: '请稍后再试' })
  await expect(notes.delCollect(id), 'it is still there').rejects.toThrow('请稍后再试')
  await app.stopMessaging()
}, 60_000)

it.each([
  ['a server that knows requests again', 13700007021, false],
  ['a server that takes each request for a new one', 13700007023, true],
])('doesn\'t pay twice after a lost response unless the user asks for it, with %s', async (_, number, isPlain) => {
  const { phone, device, lose, read, purse } = await pair(number, isPlain)
  // Called again after each start, so that the functions belong to the running app and not to the
  // one that was stopped.
  const apis = async () => ({ ...await import('./pointsMall'), ...await import('./diamonds') })
  const { get_encryption } = await import('@/common/account/encryption')
  let app = await device.start()
  let api = await apis()
  const { content: [{ couponId, couponName, gfPrice }] } = await read('/coupon/getCouponList?type=1')
  // Gives the amount to pay for a number of points including the service charge, which has to be
  // sent along with the price.
  const priceOf = async (points: string) => (await read(`/kvt/getGfServiceRate?gfPrice=${points}`)).gfPriceEnd
  const totalNum = await priceOf(gfPrice)
  // Reads `api` at the time of the call. After a restart the variable holds the new modules, so
  // the same `buy` acts for the new app.
  const buy = () => api.changeCouponDetails({ couponId: String(couponId), num: gfPrice, totalNum, payPassword: get_encryption(PAY_PASSWORD) }, couponName)
  const coupons = async () => (await phone.post('/coupon/userCouponList', { type: 0, isUse: 0 })).data.content.length
  // Takes the purchase as a promise that is still running, because it can't settle before the
  // dialog is closed. Awaiting it first would block until the test times out. `wanted` is the
  // user's reply to whether to pay again.
  const answer = async (bought: Promise<unknown>, wanted: boolean) => {
    await vi.waitFor(() => expect(app.dialogs).toHaveLength(1))
    app.dialogs[0].close(wanted)
    await bought
  }
  /**
   * Moves the server's clock on, because the points log has only whole seconds. The app learns the new time from the
   * response to the next request.
   */
  async function later() {
    await phone.post('/dev/clock', { ms: 10_000 })
    await api.getOwnCouponsByState(0, 0)
  }
  const before = await coupons()

  await later()
  // The first purchase is carried out unseen and the second call just reports it, so the count
  // rises by 1. Once that result has been shown, the third call is a new wish and pays again,
  // which makes 2.
  await lose('/coupon/exchangeCoupon', buy)
  await buy()
  expect(await coupons()).toBe(before + 1)
  await buy()
  expect(await coupons(), 'a new wish').toBe(before + 2)

  // After a restart the app can't know whether the user has seen the result.
  await later()
  await lose('/coupon/exchangeCoupon', buy)
  await app.stopMessaging()
  app = await device.start()
  api = await apis()
  // The lost purchase was carried out before the restart. The app finds it but can't tell a retry
  // from a new wish, so it asks, and "no" leaves the count at 3.
  await answer(buy(), false)
  expect(await coupons()).toBe(before + 3)
  await later()
  await lose('/coupon/exchangeCoupon', buy, 'drop')
  await app.stopMessaging()
  app = await device.start()
  api = await apis()
  // No dialog is answered here: nothing was bought before the restart, so the app has to pay
  // without asking. A question would leave this line waiting until the timeout.
  await buy()
  expect(await coupons(), 'it had never arrived').toBe(before + 4)

  const recharge = async (points: string) => api.userRecharge({ gfPrice: points, gfPricePay: await priceOf(points), payPassword: get_encryption(PAY_PASSWORD) }, (await purse()).diamonds)
  await later()
  await lose('/coupon/exchangeCoupon', buy, 'drop')
  // Spends the same number of points right after the dropped purchase. To the app this can look as
  // if the coupon had been paid for after all, so it has to ask instead of assuming it, and "yes"
  // buys the fifth coupon.
  await recharge(gfPrice)
  await answer(buy(), true)
  expect(await coupons(), 'what has cost as much right then was something else').toBe(before + 5)
  const { diamonds } = await purse()
  await later()
  await lose('/imUserGiftInfo/userRecharge', () => recharge('2'))
  await answer(recharge('10'), true)
  // Each point buys 50 diamonds. The lost purchase for 2 points gave 100 and the confirmed one for
  // 10 points gave 500, together 600.
  expect((await purse()).diamonds).toBe(diamonds + 600)
  await later()
  await lose('/imUserGiftInfo/userRecharge', () => recharge('2'))
  await answer(recharge('10'), false)
  // The second lost purchase adds 100, and the declined one for 10 points adds nothing, which
  // makes 700.
  expect((await purse()).diamonds).toBe(diamonds + 700)
  const { buyDiamondsWithPoints, sendGiftAndUpdateBalance } = await import('@/features/live/gifts')
  const { userGradeIntegral } = await import('./live')
  const more = async () => buyDiamondsWithPoints({ gfPrice: '2', gfPricePay: await priceOf('2'), payPassword: get_encryption(PAY_PASSWORD) })
  await lose('/imUserGiftInfo/userRecharge', more)
  // Refreshes the balance that the app shows, so the user has seen the diamonds of the lost
  // purchase. The same purchase afterwards is a new wish and goes through without a question: 700
  // + 100 + 100 = 900.
  await sendGiftAndUpdateBalance(0, async () => (await userGradeIntegral()).data)
  await more()
  expect((await purse()).diamonds, 'a gift has shown that they came').toBe(diamonds + 900)
  // The app keeps its unfinished attempts on the device under this key. A missing entry and an
  // empty one both count as nothing left.
  expect(Object.keys(device.read(`${device.user.id}_begun`) ?? {}), 'nothing is left').toEqual([])
  await app.stopMessaging()
}, 60_000)

it('stores a review despite an identical anonymous one, and asks before storing another', async () => {
  const { bo, phone, device, lose, read } = await pair(13700007031, true)
  const app = await device.start()
  const { addEvaluate } = await import('./merchants')
  // `as const` makes the empty `contentFile` read-only, so `write` passes a fresh array in its
  // place.
  const review = { storeId: MERCHANT, title: '', content: '好吃', score: '5.0', contentFile: [], anonymity: 1 } as const
  const write = () => addEvaluate({ ...review, contentFile: [] })
  // Starts the write without awaiting it, since it stays open until the dialog is closed, and then
  // answers with `wanted`.
  const writeAgain = async (wanted: boolean) => {
    const written = write()
    await vi.waitFor(() => expect(app.dialogs).toHaveLength(1))
    app.dialogs[0].close(wanted)
    await written
  }
  // Compares the text alone, whoever wrote it, because anonymous reviews don't show their author.
  // The difference to `before` keeps out reviews that were there already.
  const alike = async () => (await read(`/storeEvaluate/list?storeId=${MERCHANT}&currentPage=0`)).content.filter(({ content }: { content: string }) => content === review.content).length
  const before = await alike()
  await lose('/storeEvaluate/addEvaluate', write, 'drop')
  // The user's own review never arrived, but an identical one by somebody else now stands in the
  // list. The app can't tell whose it is and has to ask. After "yes" there are two more: the other
  // user's and the user's own.
  await bo.post('/storeEvaluate/addEvaluate', review)
  await writeAgain(true)
  expect(await alike()).toBe(before + 2)
  // This time the review is stored despite the missing answer, so declining leaves exactly one
  // more, 3 in all.
  await lose('/storeEvaluate/addEvaluate', write)
  await writeAgain(false)
  expect(await alike()).toBe(before + 3)
  await phone.post('/dev/plain', { on: false })
  await app.stopMessaging()
}, 60_000)

it('changes a ticket to one of the same price, even when the response gets lost', async () => {
  const { user, phone, device, lose, read } = await pair(13700007041)
  await phone.post('/dev/trains', { stepMs: 0 })
  const [{ id }] = (await phone.post('/dev/trains/link', { uid: user.id, passengers: ['安娜'] })).data
  const app = await device.start()
  const [api, { payTickets }] = [await import('./trains'), await import('@/features/trains/payTickets')]
  // Looks up the first fast train on the day that lies `days` ahead in China's calendar and adds
  // the passenger and the seat. The order uses day 3 and the change day 4, so they are different
  // journeys.
  const seat = async (days: number) => {
    const [train] = (await api.queryLeftTicket({ fromStation: '上海', toStation: '北京', fromDate: formatChinaDate(Date.now() + days * DAY_MS), trainType: 'G' }))!
    return { ...train, isReturnParam: 0, isChooseSeats: false, seatType: SEAT_TYPE.second, passengerIds: [id], chooseSeats: '', chooseSleeper: '000' }
  }
  const orderNo = await api.createTrainOrder({ ...await seat(3), contactName: '安娜', contactMobile: '13800000000' })
  // Reads the order again and again until `isSo` holds, since `vi.waitFor` repeats a callback that
  // throws. It gives up after 5 seconds and otherwise returns the order in the state that was
  // waited for.
  const until = (isSo: (order: TrainOrder) => boolean) => vi.waitFor(async () => {
    const order: TrainOrder = await read(`/qnlt/train/getOrderDetail?orderNo=${orderNo}`)
    expect(isSo(order)).toBe(true)
    return order
  }, 5000)
  const { customerOrderNo: mvrxOrderNo, totalAmount } = await until(({ orderStatus }) => orderStatus === TRAIN_ORDER_STATUS.unpaid)
  const { data } = await api.createPayOrder({ paymentType: 'alipay', mvrxOrderNo, orderNo, payAmount: Number(totalAmount), orderType: TRAIN_PAYMENT_TYPE.order })
  // Settles the payment directly in the server, in place of the payment service. The reply to
  // `createPayOrder` is a query string whose `order` field identifies the payment.
  acceptOrRefundPayment(new URLSearchParams(data).get('order')!)
  const { trainTickets: [{ ticketNo }] } = await until(({ orderStatus }) => orderStatus === TRAIN_ORDER_STATUS.booked)

  await api.applyChangeTicket({ ...await seat(4), mvrxOrderNo, ticketNos: [ticketNo] })
  await until(({ changePay }) => changePay === TICKET_CHANGE_STATE.unconfirmed)
  const confirm = () => payTickets({ mvrxOrderNo, orderNo, orderType: TRAIN_PAYMENT_TYPE.change }, '0')
  // Nothing has arrived, so the change is still unconfirmed afterwards. The next attempt does
  // arrive but isn't answered, and a third one must return 'paid' although there is nothing left
  // to confirm.
  await lose('/aliPay/createPayOrder', confirm, 'drop')
  await until(({ changePay }) => changePay === TICKET_CHANGE_STATE.unconfirmed)
  expect(await lose('/aliPay/createPayOrder', confirm)).toBe('lost')
  expect(await confirm()).toBe('paid')
  await until(({ changePay }) => changePay === TICKET_CHANGE_STATE.done)
  await app.stopMessaging()
}, 60_000)

it('works with servers that can\'t report the state of payments and red packets', async () => {
  const { phone, device, lose, purse } = await pair(13700007051, true)
  const app = await device.start()
  const [{ fetchPaymentState }, { sendRedPacket }, { createGroup }, { get_encryption }] = [await import('@/features/payment/pendingPayments'), await import('./redPacket'), await import('./group'), await import('@/common/account/encryption')]
  const { data: businessId } = await createGroup('散步', [2, 3])
  const send = () => sendRedPacket({ type: 0, packetNum: '1', gfPrice: '10', gfPricePay: '10.10', businessId, remark: '早', payPassword: get_encryption(PAY_PASSWORD) })
  // Keeps the `fetch` that is in place now, so that the end of the test can put back exactly this
  // one.
  const known = fetch
  // Answers the two kinds of status request with 404, as a server without these endpoints would,
  // and passes the others on.
  vi.stubGlobal('fetch', (address: string, options: RequestInit) =>
    /orderState|unposted/.test(address) ? Promise.resolve(new Response('{"status":404,"error":"Not Found"}', { status: 404 })) : known(address, options))
  expect(await fetchPaymentState('MV1')).toBe('unknown')
  expect(await lose('/redPacket/sendRedPacket', send, 'drop')).toBe('lost')
  // The first attempt was dropped and no points are missing, so the app can pay without asking
  // even though it can't look the red packet up.
  expect((await send()).data).toBeGreaterThan(0)
  // The points are spent on a red packet that can't be identified, so the app asks before paying for another.
  for (const [wanted, paid] of [[false, 10.1], [true, 20.2]] as const) {
    const { points } = await purse()
    expect(await lose('/redPacket/sendRedPacket', send)).toBe('lost')
    const sent = send()
    await vi.waitFor(() => expect(app.dialogs).toHaveLength(1))
    app.dialogs[0].close(wanted)
    expect(!!(await sent).data).toBe(wanted)
    expect(points - (await purse()).points).toBeCloseTo(paid)
  }
  vi.stubGlobal('fetch', known)
  await phone.post('/dev/plain', { on: false })
  await app.stopMessaging()
}, 60_000)

it('asks nothing about an earlier attempt when the next one is about somebody or something else', async () => {
  const { phone, device, lose, read } = await pair(13700007071)
  const app = await device.start()
  const [{ addCompliant }, { sendRedPacket }, { createGroup }, cart, order, product, { addressCreate, addressList }, { get_encryption }] = await Promise.all([import('./complaint'), import('./redPacket'), import('./group'), import('./shop/cart'), import('./shop/order'), import('./shop/product'), import('./shop/address'), import('@/common/account/encryption')])
  let questions = 0
  // Declines any dialog within about 10 ms and counts it. Without this an unexpected question
  // would block the test until its timeout instead of failing the check at the end. `questions++
  // >= 0` is true on every pass and is there to count within the expression.
  const declining = setInterval(() => app.dialogs.length && questions++ >= 0 && app.dialogs[0].close(false), 10)

  const complain = (fid: number, content = '骚扰') => addCompliant({ fid, goal: 0, typeId: complaintReasonsFor(0)[0].id, img: [], content })
  // The server's list holds complaints from all tests, so the later comparison starts behind those
  // that exist now.
  const complaintsBefore = filedComplaints.all().length
  expect(await lose('/complaint/add', () => complain(2))).toBe('lost')
  await complain(3)
  // Repeats the lost complaint, with another one in between. It has to be recognised by its
  // content and not by being the latest, so no second entry for user 2 appears.
  await complain(2)
  expect(await lose('/complaint/add', () => complain(2, '诈骗'))).toBe('lost')
  // Lets 11 minutes pass and gives the app a response to learn the time from. By then the
  // unanswered complaint no longer matters, and one with a different text is filed without a
  // question. Soon after the first attempt a changed text does lead to one, as the last test
  // requires.
  await phone.post('/dev/clock', { ms: 11 * 60_000 })
  await addressList({ page: 1, size: 1 })
  await complain(2, '辱骂')
  expect(filedComplaints.all().slice(complaintsBefore).map(({ fid, content }) => [fid, content])).toEqual([[2, '骚扰'], [3, '骚扰'], [2, '诈骗'], [2, '辱骂']])

  const groups = [(await createGroup('散步', [2, 3])).data, (await createGroup('读书', [2, 3])).data]
  const send = (businessId: number) => sendRedPacket({ type: 0, packetNum: '1', gfPrice: '10', gfPricePay: '10.10', businessId, remark: '早', payPassword: get_encryption(PAY_PASSWORD) })
  expect(await lose('/redPacket/sendRedPacket', () => send(groups[0]))).toBe('lost')
  // The red packet for the second group is new, and the one for the first group is the lost one
  // found again. The ids therefore match the groups in reverse order, and two packets exist
  // instead of three.
  const sent = [await send(groups[1]), await send(groups[0])].map(({ data }) => data)
  const unsent: { id: number, businessId: number }[] = await read('/redPacket/unposted')
  expect(sent.map(id => unsent.find(packet => packet.id === id)?.businessId)).toEqual(groups.toReversed())
  expect(unsent).toHaveLength(2)

  await addressCreate({ consignee: '安娜', mobile: '13800000000', province: '浙江省', city: '杭州市', district: '西湖区', address: '文三路', isDefault: 0 })
  const [{ addressId: userAddressId }] = (await addressList({ page: 1, size: 1 })).data.records
  const [mug] = (await product.productList({ pageNum: 1, pageSize: 1 }, { keyword: '高温白瓷马克杯' })).content!
  const other = (await product.productList({ pageNum: 1, pageSize: 9 }, {})).content!.find(({ productId }) => productId !== mug.productId)!
  const delivery = { userAddressId, orderSource: 'web' }
  // This order for the mug is stored without the app knowing it. The order placed next from the
  // cart is for another product and must not be taken for a retry.
  expect(await lose('/shop/api/order/create', () => order.orderCreate({ ...delivery, shopId: mug.shopId, productId: mug.productId, skuId: mug.productId * 100 + 1, purchaseQuantity: 1, skuInfo: '', sourceType: 'merchant', logisticsId: 11111, totalAmount: '19.9', scorePrice: '0', shippingFee: '0' }))).toBe('lost')
  await cart.addToCart({ productId: other.productId, skuId: other.productId * 100 + 1, quantity: 1, valueId: '', specsValue: '', skuIndex: 0, skuObj: {} as Sku })
  const ids = (await cart.cartList(1, 10)).data.data.flatMap(([, lines]) => lines).map(({ cartId }) => String(cartId))
  const [{ productId, totalAmount, scorePrice, shippingFee }] = (await order.orderCartOrder(ids, String(userAddressId))).data
  const { data: [{ orderId }] } = await order.orderorderBatch({ ...delivery, ids, totalAmount, scorePrice, shippingFee }, [productId])
  // If the lost order had been passed off as the result, this would be the mug. Two orders in the
  // list confirm that both exist.
  expect((await order.orderDetail(orderId)).data.productId).toBe(other.productId)
  expect((await order.orderList({ pageNum: 1, pageSize: 9 }, 1)).content).toHaveLength(2)

  clearInterval(declining)
  expect(questions).toBe(0)
  await app.stopMessaging()
}, 60_000)

/**
 * One kind of write for the last test. `send` goes through the app, whereas `count` and `remove`
 * go past it, so that the app can't notice them.
 */
interface Write {
  what: string
  /** The endpoint that is called */
  path: string
  /** The same number creates the same content. */
  send: (content: number) => Promise<unknown>
  /**
   * Must rise by exactly 1 for one successful write, because the test treats any other difference
   * as a failure.
   */
  count: () => Promise<number>
  /** Deletes the latest record from another device. */
  remove?: () => Promise<unknown>
  /** Only an idempotency key can tell whether an attempt without a response worked. */
  needsKey?: boolean
  /**
   * There is no content to change, or changed content counts as a new record: the app doesn't ask about the first
   * attempt.
   */
  hasNoVersions?: boolean
}

/** Everything that a user can create, send or pay */
async function everyWrite({ user, phone, read }: Awaited<ReturnType<typeof pair>>): Promise<Write[]> {
  const [moments, dynamics, comments, groups, notes, account, ideas, hall, mall, diamonds, packets, address, cart, order, product, goodsPayment, wheel, complaints, meetings, { get_encryption }] = await Promise.all([import('./moment'), import('./dynamics'), import('./dynamicComment'), import('./group'), import('./note'), import('./account'), import('./userIdea'), import('./liveHall'), import('./pointsMall'), import('./diamonds'), import('./redPacket'), import('./shop/address'), import('./shop/cart'), import('./shop/order'), import('./shop/product'), import('./goodsPayment'), import('./wheelDraw'), import('./complaint'), import('./livekit'), import('@/common/account/encryption')])
  await phone.post('/dev/purse', { userId: user.id, points: 1000 })
  await phone.post('/dev/liveIncome', { userId: user.id, diamonds: 100_000 })
  await phone.enterShop()
  const payPassword = get_encryption(PAY_PASSWORD)
  const { data: { recordId } } = await wheel.getSchedule()
  const moment = { type: MOMENT_TYPE.text, metadata: '{}', visibleType: VISIBLE_TO_FRIENDS } as const
  // The moment, the post and the group made here are the things that the later rows comment on,
  // add a robot to or send a red packet to.
  await moments.postPubFz({ ...moment, text: '早安' })
  const dynamic: NewDynamic = { text: '山顶', content: [], type: 'arr', visibleType: POST_VISIBILITY.everybody, userList: [], lng: '', lat: '', address: '', addressName: '', cityName: '' }
  await dynamics.publishDynamic(dynamic)
  const { data: groupId } = await groups.createGroup('散步', [2, 3])
  const [{ id: momentId }] = await read('/moment/list/me/0')
  const posts = async () => (await read('/momentNew/meList?currentPage=1')).content
  const [{ id: postId }] = await posts()
  const inMoment = async () => (await read(`/moment/${momentId}`)).commentList
  const onPost = async () => (await read(`/momentCommentNew/commentList?momentId=${postId}&currentPage=1`)).content
  const ownGroups = async () => (await read('/account/data/second')).groupList
  const robots = async () => (await read(`/group/${groupId}`)).robotList
  const foreshows = async () => (await read(`/imRoomForeshow/list?userId=${user.id}`)).content
  // Payments are counted by their entries in the points log, which arrives in groups and is
  // flattened. One page has to hold the user's whole log for the count to keep rising.
  const logged = async () => (await read('/gfLog/getGfLogList?type=0&currentPage=1&size=50')).content.flatMap(({ gfLogVoList }: { gfLogVoList: unknown[] }) => gfLogVoList).length
  const fee = async (points: number) => (await read(`/kvt/getGfServiceRate?gfPrice=${points}`)).gfPriceEnd
  const { content: [{ couponId, couponName, gfPrice }] } = await read('/coupon/getCouponList?type=1')
  const couponPrice = await fee(gfPrice)

  const shop = async (path: string, body: object = {}) => (await phone.post(`/shop/api/${path}`, body)).data
  const addresses = async () => (await phone.get('/shop/api/user/address/list?page=1&size=99')).data.records
  const place = { consignee: '安娜', mobile: '13800000000', province: '浙江省', city: '杭州市', district: '西湖区', isDefault: 0 } as const
  await address.addressCreate({ ...place, address: '文三路' })
  const [{ addressId: userAddressId }] = await addresses()
  const { content: [{ productId, shopId }] = [] } = await product.productList({ pageNum: 1, pageSize: 1 }, { keyword: '高温白瓷马克杯' })
  const skuId = productId * 100 + 1
  // Goods are counted by quantity in the table below, so that a repeated write is noticed whether
  // it adds a line or raises the quantity of an existing one.
  const lines = async () => Object.values<{ cartId: number, quantity: number }[]>((await shop('cart/cart/list', { page: 1, size: 99 })).data).flat()
  const orders = async () => (await shop('order/list', { type: 2, page: 1, size: 99 })).records
  const size = (list: () => Promise<unknown[]>) => async () => (await list()).length
  const wanted = { shopId, productId, skuId, purchaseQuantity: 1, sourceType: 'merchant', logisticsId: 11111, orderSource: 'web', userAddressId, totalAmount: '19.9', scorePrice: '0', shippingFee: '0' } as const
  const { data: { orderId } } = await order.orderCreate({ ...wanted, skuInfo: '' })
  const { data: payment } = await goodsPayment.createGoodsPayment([orderId], '19.9', 'alipay')
  // Pays for the order, which then serves the row for a refund. That row counts just the
  // applications still in the state `filed`, so cancelling one brings the number down again.
  acceptOrRefundPayment(new URLSearchParams(payment).get('order')!)

  // The number `n` ends up in the text, or in the amount for diamonds and withdrawals, so equal
  // numbers mean equal writes. The lists have different orders, so `remove` finds the latest
  // record in different ways: the first of the moments, the last of a moment's comments, the
  // greatest id among groups and announcements.
  return [
    { what: 'a moment', path: '/moment', send: n => moments.postPubFz({ ...moment, text: `早${n}` }), count: size(() => read('/moment/list/me/0')), remove: async () => phone.request('DELETE', `/moment/${(await read('/moment/list/me/0'))[0].id}`) },
    { what: 'a comment on a moment', path: '/comment', send: n => moments.sendFzCom({ momentId, type: COMMENT, content: `好${n}` }), count: size(inMoment), remove: async () => phone.request('DELETE', `/comment/${(await inMoment()).at(-1).id}`) },
    { what: 'a post', path: '/momentNew/publishDynamic', send: n => dynamics.publishDynamic({ ...dynamic, text: `海边${n}` }), count: size(posts), remove: async () => phone.get(`/momentNew/delMomentNew?momentId=${(await posts())[0].id}`) },
    { what: 'a comment on a post', path: '/momentCommentNew/publishComment', send: n => comments.publishComment({ momentId: postId, parentId: '', content: `真好${n}`, type: 0, recoverUid: '', commentId: '' }), count: size(onPost), remove: async () => phone.get(`/momentCommentNew/delComment?commentId=${(await onPost())[0].id}`) },
    { what: 'a group', path: '/group', send: n => groups.createGroup(`爬山${n}`, [2, 3]), count: size(ownGroups), remove: async () => phone.request('DELETE', `/group/${Math.max(...(await ownGroups()).map(({ id }: { id: number }) => id))}`) },
    { what: 'a robot', path: '/group/robot', send: n => account.robotCreate({ groupId, name: `小助手${n}`, webhook: 'https://example.com' }), count: size(robots), remove: async () => phone.request('DELETE', `/group/robot/${(await robots()).at(-1).id}`) },
    { what: 'feedback', path: '/userIdea/initiateIdea', send: n => ideas.userIdeaInitiateIdea({ content: `建议${n}`, imgList: [], typeId: 1, typeName: '功能', contactWay: '' }), count: async () => (await read('/userIdea/list')).filter(({ ideaUser }: { ideaUser: number }) => !ideaUser).length },
    { what: 'an announcement', path: '/imRoomForeshow/addOrUpdateForeshow', send: n => hall.addOrUpdateForeshow({ openRoomTime: '2099-01-01 10:00:00', expirationTime: '2099-01-01 12:00:00', repeatTime: '0', foreshowContent: `今晚${n}` }), count: size(foreshows), remove: async () => phone.post('/imRoomForeshow/delForeshow', { id: Math.max(...(await foreshows()).map(({ id }: { id: number }) => id)) }) },
    { what: 'an address', path: '/shop/api/user/address/create', send: n => address.addressCreate({ ...place, address: `文三路${n}号` }), count: size(addresses), remove: async () => shop('user/address/del', { id: (await addresses()).at(-1).addressId }) },
    { what: 'goods in the cart', path: '/shop/api/cart/cart/addToCart', send: n => cart.addToCart({ productId, skuId, quantity: 1, valueId: '', specsValue: `白${n}`, skuIndex: 0, skuObj: { skuId } as Sku }), count: async () => (await lines()).reduce((sum, { quantity }) => sum + quantity, 0) },
    { what: 'an order', path: '/shop/api/order/create', send: n => order.orderCreate({ ...wanted, skuInfo: `${n}` }), count: size(orders), remove: async () => shop('order/cancel', { orderId: (await orders())[0].orderId }) },
    { what: 'a refund', path: '/shop/api/order/return', send: n => order.orderReturn({ orderId, refundType: 2, refundAmount: '0', refundReason: `不想要了${n}`, refundImg: '' }), count: async () => afterSalesOf(orderId).filter(({ status }) => status === AFTER_SALE_STATUS.filed).length, remove: async () => shop('order/cancelApply', { orderId }) },
    { what: 'a complaint', path: '/complaint/add', needsKey: true, send: n => complaints.addCompliant({ fid: 2, goal: 0, typeId: complaintReasonsFor(0)[0].id, img: [], content: `骚扰${n}` }), count: async () => filedComplaints.all().length },
    { what: 'a booked meeting', path: '/livekit/meeting/create', needsKey: true, send: n => meetings.createMeet({ title: `周会${n}`, description: '', dueTime: '2099-01-01 10:00' }), count: async () => bookedMeetings.all().length },
    { what: 'a coupon', path: '/coupon/exchangeCoupon', hasNoVersions: true, send: () => mall.changeCouponDetails({ couponId: String(couponId), num: gfPrice, totalNum: couponPrice, payPassword }, couponName), count: logged },
    { what: 'diamonds', path: '/imUserGiftInfo/userRecharge', send: async n => diamonds.userRecharge({ gfPrice: String(n), gfPricePay: await fee(n), payPassword }, (await read(`/dev/purse?userId=${user.id}`)).diamonds), count: logged },
    { what: 'a withdrawal', path: '/imUserAccount/imGfWithdraw', send: n => hall.imGfWithdraw(n, payPassword), count: logged },
    { what: 'a red packet', path: '/redPacket/sendRedPacket', send: async n => packets.sendRedPacket({ type: 0, packetNum: '1', gfPrice: '10', gfPricePay: await fee(10), businessId: groupId, remark: `早${n}`, payPassword }), count: logged },
    { what: 'a draw of the wheel', path: '/wheelDraw/prizeDraw', hasNoVersions: true, send: () => wheel.getPrizeDraw(recordId), count: size(() => read('/wheelDraw/getUserWinRecord?page=1&size=99')) },
    { what: 'a favourite', path: '/note/copy', hasNoVersions: true, send: n => notes.collect({ format: 0, content: `记住${n}`, extra: '' }), count: size(() => read('/note/list')), remove: async () => phone.request('DELETE', `/note/${(await read('/note/list'))[0].id}`) },
  ]
}

it.each([
  ['a server that knows idempotency keys', 13700007061, false],
  ['a server that ignores them', 13700007063, true],
])('creates, sends and pays once however responses fail, with %s', async (_, number, isPlain) => {
  const person = await pair(number, isPlain)
  const { phone, device, lose } = person
  const app = await device.start()
  const writes = await everyWrite(person)
  const { getOwnCouponsByState } = await import('./pointsMall')
  let questions = 0
  // Plays a user who says no to each question, and counts the questions so that a check can demand
  // at least one.
  const declining = setInterval(() => app.dialogs.length && questions++ >= 0 && app.dialogs[0].close(false), 10)
  const known = fetch
  /** Runs `act`, but replaces the server's response by a page from a proxy. */
  async function throughProxy(path: string, act: () => Promise<unknown>) {
    // Waits for the real reply first, so the server has done its work, and then hands the app an
    // HTML page with status 200. The app has to recognise that such an answer says nothing about
    // the result. The path is compared as a whole here.
    vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
      const reply = await known(address, options)
      return new URL(address).pathname === path ? new Response('<h1>Welcome</h1>') : reply
    })
    await act().then(() => 'answered', () => 'lost')
    vi.stubGlobal('fetch', known)
  }

  // Rises throughout the test and never goes back, so no check can come across content from an
  // earlier one.
  let content = 1
  const seen: unknown[] = []
  for (const { what, path, send, count, remove, needsKey, hasNoVersions } of writes) {
    // Runs one scenario with content of its own and demands that exactly one record comes of it.
    // Deviations and errors are noted and the loop goes on, so one run shows them all. The record
    // is removed after counting, where that is possible.
    async function check(name: string, work: (own: number) => Promise<unknown>) {
      // Moves the server's clock on, because logs have only whole seconds. The app learns the new time from the
      // response to the next request.
      await phone.post('/dev/clock', { ms: 10_000 })
      await getOwnCouponsByState(0, 0)
      const before = await count()
      await work(++content).catch((error: Error) => seen.push(`${what}, ${name}: ${error.message}`))
      const made = await count() - before
      if (made !== 1)
        seen.push(`${what}, ${name}: ${made}`)
      await remove?.()
    }
    await check('slow, tapped twice', async (own) => {
      // The delay keeps the first call open while the second starts. Both have to end well with
      // one record between them.
      await phone.post('/dev/fault', { path, mode: 'slow', ms: 100 })
      await Promise.all([send(own), send(own)])
    })
    // Leaves out complaints and meetings on the plain server, because there nothing tells the app
    // whether the unanswered attempt has worked.
    if (!isPlain || !needsKey) {
      // The elements of the array are awaited in order, so the second `send` starts after the
      // first has failed. Both use `own` and therefore the same content.
      await check('lost, tapped again', async own => [await lose(path, () => send(own)), await send(own)])
      await check('a proxy\'s page, tapped again', async own => [await throughProxy(path, () => send(own)), await send(own)])
    }
    if (!hasNoVersions) {
      questions = 0
      // The second `send` has different content, so the app has to ask whether to write again. The
      // automatic "no" leaves just the first record, which still makes a difference of 1.
      await check('lost, changed, declined', async own => [await lose(path, () => send(own)), await send(++content)])
      if (!questions)
        seen.push(`${what}: no question`)
    }
    if (remove)
      await check('lost, deleted elsewhere, sent again', async own => [await lose(path, () => send(own)), await remove(), await send(own)])
  }
  clearInterval(declining)
  // The list contains deviations alone, so an empty one means that each scenario made one record
  // and raised the question where it was due.
  expect(seen).toEqual([])
  await phone.post('/dev/plain', { on: false })
  await app.stopMessaging()
}, 120_000)
