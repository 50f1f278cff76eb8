/*
 * Checks that a user's wish takes effect exactly once when the answer to the first request gets
 * lost and the app sends it again. `somebody` prepares a user with data on the shared test server;
 * each step then arms a fault for one path, acts twice through the app's own request functions,
 * and compares counts read directly from the server before and after. A second test covers the
 * opposite case, where the same request is a new wish because it was undone in between. Each run
 * needs its own telephone number, since the server lives for the whole file.
 */
import type { TestServer } from '../../server/testing'
import type { NewDynamic } from '@/wire/dynamics'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { Device, startServerForApps } from '@/messaging/testing'
import { VISIBLE } from '@/wire/dynamics'
import { WAITING } from '@/wire/friend'
import { ALL_FRIENDS, COMMENT, MOMENT_TYPE } from '@/wire/moment'

let server: TestServer
beforeAll(async () => server = await startServerForApps())
afterAll(() => server.end())

/** Somebody with a friend, a post, a moment and a group of their own, and the app's requests in their name */
async function somebody(number: number) {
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
    user: await import('./user'),
  }
  // Reads go through `phone`, not through the app's request functions under test, so the counts
  // don't depend on how those handle repetitions.
  const read = async (path: string) => (await phone.get(path)).data
  const dynamics = async () => (await read('/momentNew/meList?currentPage=1')).content
  const moments = () => read('/moment/list/me/0')
  const groups = async () => (await read('/account/data/second')).groupList
  const chat = () => read('/message/lookup/p2p?id=2')
  const comments = async (id: number) => (await read(`/momentCommentNew/commentList?momentId=${id}&currentPage=1`)).content

  const dynamic: NewDynamic = { text: '山顶', content: [], type: 'arr', visibleType: VISIBLE.everybody, userList: [], lng: '', lat: '', address: '', addressName: '', cityName: '' }
  const moment = { type: MOMENT_TYPE.text, text: '早安', metadata: '{}', visibleType: ALL_FRIENDS } as const
  // Everything that `TAKING` removes is created here and not by `MAKING`, because one of the cases
  // runs `TAKING` alone.
  await api.dynamics.publishDynamic(dynamic)
  await api.moments.postPubFz(moment)
  await api.groups.createGroup('散步', [2])
  await api.groups.createGroup('读书', [2, 3])
  await api.messages.sendMsg({ uid: 2, content: '在吗', format: 0 })
  await api.notes.collect({ format: 0, content: '记住', extra: '' })
  const [{ id: post }] = await dynamics()
  const [{ id: mine }] = await moments()
  // User 2 belongs to both groups, so the transfer below works whichever of them becomes `other`.
  const [{ id: group }, { id: other }] = (await groups()).toReversed()
  await api.comments.publishComment({ momentId: post, parentId: '', content: '好看', type: 0, recoverUid: '', commentId: '' })
  const [{ id: comment }] = await comments(post)
  await api.moments.sendFzCom({ momentId: mine, type: COMMENT, content: '早' })
  // Looks the moment up again on each call, and counts as empty if the moment is gone or has no
  // entries.
  const entries = async () => (await moments()).find(({ id }: { id: number }) => id === mine)?.commentList ?? []
  const ownPost = async () => (await dynamics()).find(({ id }: { id: number }) => id === post)
  const [{ id: entry }] = await entries()
  const [{ id: message }] = await chat()
  const [{ id: note }] = await read('/note/list')
  // The user gives `other` away and keeps `group`: the first is for the step that leaves a group,
  // the second for the one that disbands it.
  await phone.post(`/group/transfer/${other}`, { uid: 2 })
  // Two requests are needed, because one step accepts user 11 and another refuses user 12.
  for (const userId of [11, 12]) {
    const asker = server.phone((await phone.post('/dev/signIn', { userId })).data.token)
    await asker.post('/friend/apply/0', { id: user.id, message: '你好' })
  }
  // An answered request may stay in the list with another state, so only the waiting ones count.
  const asking = async () => (await read('/newFriend/list')).content.filter(({ state }: { state: number }) => state === WAITING)

  // Returns a function that counts, not the count itself, hence the second pair of parentheses in
  // the steps.
  const size = (list: () => Promise<unknown[]>) => async () => (await list()).length
  return { app, phone, size, read, dynamics, moments, groups, asking, chat, comments, entries, ownPost, api, dynamic, moment, post, mine, group, other, comment, entry, message, note }
}

type Somebody = Awaited<ReturnType<typeof somebody>>
/**
 * `path` is where the answer gets lost, and `change` is the difference in `count` after both calls
 * together. For the turned setting it is 1: `phoneAdd` goes from 0 to 1, while a second turn would
 * bring it back to 0.
 */
type Step = [what: string, path: string, act: (me: Somebody) => Promise<unknown>, count: (me: Somebody) => Promise<number>, change: number]

/** What only a number can tell from a new wish */
const MAKING: Step[] = [
  ['a moment', '/moment', me => me.api.moments.postPubFz({ ...me.moment, text: '晚安' }), me => me.size(me.moments)(), 1],
  ['a comment on a moment', '/comment', me => me.api.moments.sendFzCom({ momentId: me.mine, type: COMMENT, content: '晚' }), me => me.size(me.entries)(), 1],
  ['a like of a moment', '/comment/praise', me => me.api.moments.praiseFzCom(me.mine), me => me.size(me.entries)(), 1],
  ['a post', '/momentNew/publishDynamic', me => me.api.dynamics.publishDynamic({ ...me.dynamic, text: '海边' }), me => me.size(me.dynamics)(), 1],
  ['a comment on a post', '/momentCommentNew/publishComment', me => me.api.comments.publishComment({ momentId: me.post, parentId: '', content: '真好', type: 0, recoverUid: '', commentId: '' }), me => me.size(() => me.comments(me.post))(), 1],
  ['a heart', '/momentNewLike/giveLike', me => me.api.dynamics.momentNewLikeGiveLike(me.post), async me => (await me.ownPost()).likeNum, 1],
  ['a collected post', '/momentNewCollect/collect', me => me.api.dynamics.momentNewCollectCollect(me.post), async me => (await me.ownPost()).collectNum, 1],
  ['a liked comment', '/momentCommentLike/giveLike', me => me.api.comments.momentCommentLikeGiveLike(me.comment), async me => (await me.comments(me.post)).find(({ id }: { id: number }) => id === me.comment).likeNum, 1],
  ['a group', '/group', me => me.api.groups.createGroup('爬山', [2, 3]), me => me.size(me.groups)(), 1],
  ['a message', '/message', me => me.api.messages.sendMsg({ uid: 2, content: '到了吗', format: 0 }), me => me.size(me.chat)(), 1],
  ['a turned setting', '/friend/setPhoneAdd', me => me.api.user.setPhoneAdd(), async me => Number((await me.read('/user/getUserInfo')).phoneAdd), 1],
]

/** What is gone is gone, whatever the server knows of repetitions */
const TAKING: Step[] = [
  ['a recalled message', '/message/revoke', me => me.api.messages.revokeMsg(me.message, '0'), me => me.size(me.chat)(), -1],
  ['a deleted comment on a post', '/momentCommentNew/delComment', me => me.api.comments.momentCommentNewDelComment(me.comment), me => me.size(() => me.comments(me.post))(), -1],
  ['a deleted post', '/momentNew/delMomentNew', me => me.api.dynamics.momentNewDelMomentNew(me.post), me => me.size(me.dynamics)(), -1],
  ['a deleted comment on a moment', '/comment', me => me.api.moments.delFzCom(me.entry), me => me.size(me.entries)(), -1],
  ['a deleted moment', '/moment', me => me.api.moments.delPubFz(me.mine), me => me.size(me.moments)(), -1],
  ['a group that was left', '/group/member/quit', me => me.api.groups.quitGroup(me.other), me => me.size(me.groups)(), -1],
  ['a disbanded group', '/group', me => me.api.groups.disbandGroup(me.group), me => me.size(me.groups)(), -1],
  ['a deleted friend', '/friend', me => me.api.friends.deleteFriend(3), async me => (await me.read('/account/data')).friendList.length, -1],
  ['an accepted friend', '/friend/accept', me => me.api.friends.agreeFriend(11, ''), me => me.size(me.asking)(), -1],
  ['a refused one', '/friend/refuse', me => me.api.friends.friendRefuse(12), me => me.size(me.asking)(), -1],
  ['a deleted favourite', '/note', me => me.api.notes.delCollect(me.note), me => me.size(() => me.read('/note/list'))(), -1],
]

// The order of steps matters: a comment is deleted before its post or moment, since it is counted
// through them. The plain server skips `MAKING`, where a repetition would count as a second wish.
it.each([
  ['a server that knows requests again', 13700007001, false, [...MAKING, ...TAKING]],
  ['a server that takes each request for a new one', 13700007002, true, TAKING],
])('does once what is asked again after a lost answer, with %s', async (_, number, isPlain, steps) => {
  const me = await somebody(number)
  await me.phone.post('/dev/plain', { on: isPlain })
  const seen: unknown[] = []
  for (const [what, path, act, count] of steps) {
    // Counted anew for each step, because earlier steps change the same lists: with `MAKING` there
    // are two posts before one is deleted, without it just one, and the change is -1 both times.
    const before = await count(me)
    await me.phone.post('/dev/fault', { path, mode: 'lose' })
    // Turning the outcome into a word also proves that the fault struck: `answered` would fail the
    // comparison below.
    const first = await act(me).then(() => 'answered', () => 'lost')
    // Keeps the error's message instead of throwing, so the remaining steps still run and the
    // comparison shows which one failed and why.
    const second = await act(me).then(() => 'done', (error: Error) => error.message)
    seen.push([what, first, second, await count(me) - before])
  }
  // Disconnects before the comparison, so that a mismatch doesn't leave the device connected.
  await me.app.disconnect()
  expect(seen).toEqual(steps.map(([what, , , , change]) => [what, 'lost', 'done', change]))
}, 90_000)

it('takes what was undone in between for a new wish, though its first answer got lost', async () => {
  const { api: { friends }, app, phone, read } = await somebody(13700007003)
  const ways = { block: () => friends.addBlackList(3), unblock: () => friends.deleteBlackList(3) }
  const seen: unknown[] = []
  // The second round starts with user 3 blocked, as the first one leaves it. If the last call were
  // taken for a repetition of the first, the list would have 0 entries and then 1, instead of 1
  // and then 0.
  for (const [act, undo] of [[ways.block, ways.unblock], [ways.unblock, ways.block]]) {
    // Blocking and unblocking share this path, so the fault must be used up by the first call:
    // `undo` has no `catch`, and a lost answer there would fail the test.
    await phone.post('/dev/fault', { path: '/friend/blacklist', mode: 'lose' })
    await act().catch(() => {})
    await undo()
    await act()
    seen.push((await read('/friend/getBlackList')).myBlackList.length)
  }
  await app.disconnect()
  expect(seen).toEqual([1, 0])
}, 30_000)
