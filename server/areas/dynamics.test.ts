/*
 * Tests posts, follows, comments and interaction notices through requests from signed-in phones to
 * one server, started once for all tests here. Its data carries over from test to test, so the
 * order matters: one test ends the friendship of users 1 and 2, on which the test of chosen users
 * before it relies. Settings such as blocks and hidden posts are lifted again where later steps
 * need them gone.
 */
import type { TestServer } from '../testing'
import type { DynamicPost } from '@/wire/dynamics'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestServer } from '../testing'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/**
 * Signs in with nothing but a user id and returns a phone that carries the token, so one test can
 * act as several users at once.
 */
async function signIn(userId: number) {
  const { data } = await server.phone().post('/dev/signIn', { userId })
  return server.phone(data.token)
}

it('counts followers and followed users on both sides, and prevents following somebody who has blocked you', async () => {
  const [me, other] = [await signIn(21), await signIn(22)]
  const follow = (phone: typeof me, followUid: number) => phone.post('/userAnchorRelation/addUserAnchor', { followUid })
  const seen = async (phone: typeof me, fid: number) => (await phone.get(`/user/newUserInfo?fid=${fid}`)).data
  await follow(me, 22)
  // The repeated request must change nothing: the count of followers below stays 1.
  await follow(me, 22)
  // `eachOther` is seen from the requesting user: 0 if only they follow the other, 1 if both
  // follow, 2 if they don't follow the other.
  expect(await seen(me, 22)).toMatchObject({ eachOther: 0, friendIsFans: false, userFansNum: 1 })
  expect(await seen(other, 21)).toMatchObject({ eachOther: 2, friendIsFans: true, userFollowNum: 1 })
  await follow(other, 21)
  expect(await seen(me, 22)).toMatchObject({ eachOther: 1 })
  expect((await me.get('/userAnchorRelation/relationCount')).data).toEqual({ mutualFollowCount: 1, followCount: 1, fansCount: 1 })
  // Following oneself is refused.
  expect((await follow(me, 21)).code).toBe(500)

  await me.post('/userAnchorRelation/delUserAnchor', { followUid: 22 })
  // On this path DELETE sets the block and POST lifts it, contrary to what one might expect.
  await other.request('DELETE', '/friend/blacklist/21')
  expect((await follow(me, 22)).message).toBe('您已被对方拉黑')
})

it('shows a user\'s posts to others unless either has hidden them', async () => {
  const [author, viewer] = [await signIn(2), await signIn(1)]
  const posts = async (): Promise<DynamicPost[]> => (await viewer.get('/momentNew/otherUserList?fid=2&currentPage=1')).data.content
  const own = (await author.get('/momentNew/meList?currentPage=1')).data
  // Makes sure that the comparisons below don't pass on an empty list.
  expect(own.totalElements).toBeGreaterThan(3)
  // Holds as long as the sample posts of user 2 fit on one page of 20.
  expect(await posts()).toHaveLength(own.totalElements)
  const [picture] = (await posts()).flatMap(({ content }) => content)
  // A plain `fetch` has no server address to add, so this also shows that the stored path was
  // completed to a full URL.
  expect((await fetch(picture)).headers.get('content-type')).toBe('image/png')

  // First the viewer hides the posts of user 2 from their own view, then the author hides them
  // from user 1. Each round lifts its rule before the next, so that each rule is tested alone.
  for (const [phone, path] of [[viewer, '/moment/rule/2/1'], [author, '/moment/rule/1/0']] as const) {
    await phone.post(path)
    expect(await posts()).toEqual([])
    expect((await viewer.get('/user/newUserInfo?fid=2')).data.isDynamic).toBe(false)
    await phone.request('DELETE', path)
    expect(await posts()).not.toEqual([])
  }
})

it('shows a post only to the chosen users, in every feed and by its id', async () => {
  const [author, friend, stranger] = [await signIn(1), await signIn(2), await signIn(40)]
  const post = async (visibleType: number, userList: number[] = []) => {
    // The text contains the visibility type, which differs in each call, so that the new post can
    // be found by it.
    const text = `只给${visibleType}`
    expect((await author.post('/momentNew/publishDynamic', { text, type: 'arr', content: [], visibleType, userList })).code).toBe(200)
    return (await author.get('/momentNew/meList?currentPage=1')).data.content.find((one: DynamicPost) => one.text === text).id
  }
  // Tells whether a user sees a post, and requires the feeds and the request by id to agree. A new
  // post is on the first page of the feeds that contain it, because they begin with the latest.
  const sees = async (phone: typeof author, id: number) => {
    const feeds = await Promise.all(['recommendList', 'friendList', 'followList'].map(feed => phone.get(`/momentNew/${feed}?currentPage=1&total=0`)))
    const listed = feeds.some(({ data }) => data.content.some((one: DynamicPost) => one.id === id))
    const single = (await phone.get(`/momentNew/dynamicDetails?momentId=${id}`)).code === 200
    expect(single).toBe(listed)
    return single
  }
  // The results stand in the order author, friend, stranger.
  const seen = async (id: number) => [await sees(author, id), await sees(friend, id), await sees(stranger, id)]
  expect(await seen(await post(0))).toEqual([true, true, true])
  expect(await seen(await post(1))).toEqual([true, true, false])
  expect(await seen(await post(2))).toEqual([true, false, false])
  // Type 3 shows the post to the listed users, here user 2.
  expect(await seen(await post(3, [2]))).toEqual([true, true, false])
  // Type 4 shuts out the listed friend. The stranger isn't listed but doesn't see the post either,
  // so this type starts from friends and not from everybody.
  const hidden = await post(4, [2])
  expect(await seen(hidden)).toEqual([true, false, false])
  // Knowing the id must not be enough to like, forward or delete a hidden post.
  for (const path of ['/momentNewLike/giveLike', '/momentTranspond/transpond', '/momentNew/delMomentNew'])
    expect((await friend.get(`${path}?momentId=${hidden}`)).code).toBe(500)
})

it('hides comments between users who have blocked each other, and posts from users they aren\'t meant for', async () => {
  const [author, reader, shutOut] = [await signIn(1), await signIn(2), await signIn(5)]
  const post = async (text: string, visibleType: number, userList: number[] = []): Promise<number> => {
    await author.post('/momentNew/publishDynamic', { text, type: 'arr', content: [], visibleType, userList })
    // The list begins with the latest post, so the first entry is the one just published.
    return (await author.get('/momentNew/meList?currentPage=1')).data.content[0].id
  }
  const id = await post('随便聊', 0)
  // The server picks the answered comment by `commentId`; an empty one makes a comment on the post
  // itself.
  const say = (phone: typeof author, content: string, commentId: number | '' = '') =>
    phone.post('/momentCommentNew/publishComment', { momentId: id, parentId: commentId, commentId, content, type: commentId ? 1 : 0, recoverUid: '' })
  const read = async (phone: typeof author) => (await phone.get(`/momentCommentNew/commentList?momentId=${id}&currentPage=1`)).data.content
  // Type 3 lists the received comments, here narrowed down to those on this post.
  const notices = async (phone: typeof author) => (await phone.get('/messageInteract/interactList?type=3&currentPage=1')).data.content.filter((one: any) => one.businessId === id)
  await say(reader, '我先来')
  await say(shutOut, '我也在')
  // Comments come latest first, so the one by `shutOut` precedes the reader's own.
  const [theirs, own] = await read(reader)
  await say(shutOut, '你好', own.id)
  // Just the reply counts: the other comment by `shutOut` answers the post, so its notice goes to
  // the author.
  expect(await notices(reader)).toHaveLength(1)

  // Here the reader blocks user 5. The checks below cover both directions, although just one of
  // the two has set a block.
  await reader.request('DELETE', '/friend/blacklist/5')
  // `childCount` drops to 0 because the reply by user 5 is hidden along with their comment.
  expect((await read(reader)).map((one: any) => [one.content, one.childCount])).toEqual([['我先来', 0]])
  expect((await read(shutOut)).map((one: any) => one.content)).toEqual(['我也在'])
  expect((await reader.get(`/momentNew/dynamicOperateSeveral?momentId=${id}`)).data.commentNum).toBe(1)
  // Neither side can reach the other's comment by a known id, be it to answer or to like it.
  expect((await say(shutOut, '在吗', own.id)).code).toBe(500)
  expect((await reader.get(`/momentCommentLike/giveLike?commentId=${theirs.id}`)).code).toBe(500)
  expect(await notices(reader)).toEqual([])
  expect((await shutOut.get('/momentNew/giveLikeDynamic?fid=2&currentPage=1')).data.content).toEqual([])
  await reader.post('/friend/blacklist/5')

  // A former friend gets no more news about posts for friends.
  const secret = await post('只给朋友', 1)
  await reader.post('/momentCommentNew/publishComment', { momentId: secret, content: '收到', type: 0, commentId: '', parentId: '' })
  const [{ id: answered }] = (await author.get(`/momentCommentNew/commentList?momentId=${secret}&currentPage=1`)).data.content
  // Has to happen before the author answers, so that the notice of the answer concerns a post
  // which the reader may no longer see.
  await author.request('DELETE', '/friend/2')
  await author.post('/momentCommentNew/publishComment', { momentId: secret, content: '明天见', type: 1, commentId: answered, parentId: answered })
  const known = JSON.stringify((await reader.get('/messageInteract/interactList?type=0&currentPage=1')).data)
  // The reader's own comment is still listed, which proves that the next check doesn't pass merely
  // because the list is empty.
  expect(known).toContain('收到')
  expect(known).not.toMatch(/只给朋友|明天见/)
})

it('builds the card of a shared post from the post, for readers who may see it', async () => {
  const [author, friend, reader] = [await signIn(4), await signIn(1), await signIn(5)]
  const post = async (text: string, visibleType: number, userList: number[] = []): Promise<number> => {
    await author.post('/momentNew/publishDynamic', { text, type: 'arr', content: [], visibleType, userList })
    return (await author.get('/momentNew/meList?currentPage=1')).data.content[0].id
  }
  // User 1 forwards the content to user 5, and the result is what user 5 receives as their latest
  // message.
  const forward = async (format: number, content: object) => {
    await friend.post('/message/forward', { receiver: [{ action: '0', id: 5 }], content: JSON.stringify(content), format })
    const { userMessageList } = (await reader.get('/message/lookup/offlineNew')).data
    return JSON.parse(userMessageList.at(-1).content)
  }
  // Carries a false author, name and title on purpose. The server has to replace them with those
  // of the stored post.
  const card = (id: number) => ({ id, uid: 1, type: 'arr', username: '别人', title: '没说过的话', content: [] })
  const handOn = (id: number) => forward(66, card(id))
  expect(await handOn(await post('大家好', 0))).toMatchObject({ uid: 4, title: '大家好', username: expect.not.stringContaining('别人') })
  // User 1, who forwards the post, may see it, but user 5, who receives it, may not.
  const secret = await post('悄悄话', 3, [1])
  expect(await handOn(secret)).toMatchObject({ uid: 4, title: '该动态仅部分人可见' })
  // The same holds inside a chat record, even if that is part of another one.
  const createRecord = (format: number, content: object) => ({ titleName: '群聊', list: [{ format, content: JSON.stringify(content) }] })
  // A record within a record, with the card innermost. The content is encoded as JSON on each
  // level, hence the repeated parsing below.
  const outerRecord = await forward(70, createRecord(70, createRecord(66, card(secret))))
  const innerRecord = JSON.parse(outerRecord.list[0].content)
  expect(JSON.parse(innerRecord.list[0].content)).toMatchObject({ uid: 4, title: '该动态仅部分人可见' })
  // No post has this id.
  expect(await handOn(999_999)).toMatchObject({ title: '该动态已删除' })
})

it('notifies the author once of each like and comment, and keeps comments in order', async () => {
  const [author, reader] = [await signIn(31), await signIn(32)]
  await author.post('/momentNew/publishDynamic', { text: '早', type: 'arr', content: [], visibleType: 0 })
  const { id } = (await author.get('/momentNew/meList?currentPage=1')).data.content[0]
  const like = async () => (await reader.get(`/momentNewLike/giveLike?momentId=${id}`)).data
  // The third request likes the post again after the second has taken the like back. Despite the
  // two likes, the author must have one notice, as checked below.
  expect([await like(), await like(), await like()]).toEqual([1, 0, 1])

  const say = (phone: typeof author, content: string, commentId: number | '' = '') =>
    phone.post('/momentCommentNew/publishComment', { momentId: id, parentId: commentId, commentId, content, type: commentId ? 1 : 0, recoverUid: '' })
  expect((await say(reader, ' ')).code).toBe(500)
  expect((await say(reader, '沙发')).data).toBe(1)
  const comments = async () => (await author.get(`/momentCommentNew/commentList?momentId=${id}&currentPage=1`)).data.content
  const [sofa] = await comments()
  // The returned number includes replies: one comment and one reply make 2.
  expect((await say(author, '欢迎', sofa.id)).data).toBe(2)
  const [reply] = (await author.get(`/momentCommentNew/commentChildList?parentId=${sofa.id}&currentPage=1`)).data.content
  expect(reply).toMatchObject({ content: '欢迎', uid: 31 })
  await say(reader, '谢谢', reply.id)
  // The answer to the reply is listed under the first comment too, after the reply, and names user
  // 31 as the one it answers.
  expect((await author.get(`/momentCommentNew/commentChildList?parentId=${sofa.id}&currentPage=1`)).data.content[1]).toMatchObject({ recoverUid: 31, recoverName: expect.any(String) })

  const notices = async (type: number) => (await author.get(`/messageInteract/interactList?type=${type}&currentPage=1`)).data.content
  expect(await notices(1)).toHaveLength(1)
  // The last comment answers the author on their own post, yet gives one notice, with 31 for an
  // answer to a comment and not 30 for a comment on the post.
  expect((await notices(3)).map(({ childType, messageInteractContent: { commentContent } }: any) => [childType, commentContent])).toEqual([[31, '谢谢'], [30, '沙发']])

  expect((await author.get(`/momentCommentNew/delComment?commentId=${sofa.id}`)).code).toBe(500)
  // The count falls from 3 to 0, since both replies go with the comment, including the one by the
  // author.
  expect((await reader.get(`/momentCommentNew/delComment?commentId=${sofa.id}`)).data).toBe(0)
  // Notices outlast what they refer to and are marked instead, first for the comment and then for
  // the post.
  expect((await notices(3))[0]).toMatchObject({ commentIsDel: true, momentIsDel: 0 })
  await author.get(`/momentNew/delMomentNew?momentId=${id}`)
  expect((await notices(1))[0]).toMatchObject({ momentIsDel: 1 })
})
