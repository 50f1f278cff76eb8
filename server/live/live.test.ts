/*
 * Tests the live rooms from the outside, against one server that all tests in the file share. Each
 * Guest acts through two channels: HTTP requests through its phone, and a WebSocket that collects
 * whatever the server sends. The two channels have no common order, so a test awaits an HTTP
 * answer directly but polls with vi.waitFor for anything that arrives over the socket. Rooms,
 * users and clock changes outlive the test that made them, which is why each test creates its own
 * guests.
 */
import type { Phone, TestServer } from '../testing'
import type { LiveServerMessage, RoomPresenceMessage, SeatList } from '@/wire/roomEngine'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { get_encryption } from '@/common/account/encryption'
import { formatChinaTime, startOfChinaDay } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { ROOM_MESSAGE_TYPE } from '@/wire/roomEngine'
import { getOrCreateAesKey } from '../settings'
import { startTestServer } from '../testing'
import { handleHeartbeatTimeouts } from './presence'

let server: TestServer
beforeAll(async () => void (server = await startTestServer()))
afterAll(() => server.close())

/** A user with a phone that is connected to the live rooms */
class Guest {
  /**
   * Collects messages in order of arrival and is never emptied, so `last` and `seats` can also
   * return something from an earlier step of the same test.
   */
  readonly heard: LiveServerMessage[] = []
  private line!: WebSocket

  constructor(readonly id: number, readonly name: string, readonly phone: Phone, private readonly token: string) {}

  async connect(): Promise<this> {
    this.line = new WebSocket(`${server.origin().replace('http', 'ws')}/live`)
    this.line.on('message', text => this.heard.push(JSON.parse(String(text))))
    await new Promise(resolve => this.line.on('open', resolve))
    this.line.send(JSON.stringify({ say: 'bind', token: this.token }))
    // The first message is the answer to the bind. Waiting for it ensures that the server has
    // handled the token before a test relies on events reaching this guest.
    await vi.waitFor(() => expect(this.heard).toHaveLength(1))
    return this
  }

  say(said: RoomPresenceMessage | object): void {
    this.line.send(JSON.stringify(said))
  }

  enter = async (room: number) => this.phone.get(`/roomEngine/enter?roomId=${room}`)
  /**
   * Claims a false name, super user status and grade on purpose, so that a test can tell whether
   * the server replaces them with the author's real ones. Fields in `more` override these
   * defaults.
   */
  write = (room: number, type: number, content: string, more: object = {}) =>
    this.phone.post('/roomEngine/text', { roomId: room, text: JSON.stringify({ roomId: String(room), type, content, name: '主播', isSuper: true, grade: 69, ...more }) })

  texts = (room: number) => this.heard.flatMap(heard => heard.hear === 'text' && heard.roomId === room ? [JSON.parse(heard.text)] : [])
  /**
   * Reads the newest seat list that came over the socket, whichever room it belongs to, and is
   * empty until one has arrived. Right after a change it may still show the old seats, so poll it.
   */
  get seats(): SeatList['seats'] {
    return this.heard.flatMap(heard => heard.hear === 'seats' ? [heard.list] : []).at(-1)?.seats ?? []
  }

  last = <Kind extends LiveServerMessage['hear']>(kind: Kind) => this.heard.findLast(({ hear }) => hear === kind) as Extract<LiveServerMessage, { hear: Kind }> | undefined
}

/**
 * Raised before each use, which gives every guest a number of his own even when several are
 * created in parallel.
 */
let telephone = 13600000000
async function newGuest(name: string): Promise<Guest> {
  const { data: { user, token } } = await server.phone().post('/dev/user', { telephone: String(++telephone), name })
  return new Guest(user.id, name, server.phone(token), token).connect()
}

/**
 * Builds a valid request to open a room. `more` comes last, so a test can override single fields,
 * such as viewAuthority, and keep the rest.
 */
const room = (uid: number, more: object = {}) =>
  ({ liveTitle: '来坐坐', viewAuthority: 0, uidList: [], type: '0', extend: JSON.stringify({ direction: 1, streamType: 0, imInfo: `${uid}1` }), ...more })

/**
 * Opening the room doesn't make the anchor a participant in this helper's terms, so he also enters
 * it, as his device would, and from then on receives the room's events.
 */
async function startBroadcast(anchor: Guest, more: object = {}): Promise<void> {
  expect(await anchor.phone.post('/imRoomInfo/add', room(anchor.id, more))).toMatchObject({ code: 200 })
  await anchor.enter(anchor.id)
}

/** Two rooms: three viewers are in the first one, one viewer in the second. */
async function twoRooms() {
  const people = await Promise.all(['安娜', '博文', '晨曦', '丁宁', '恩雅', '方圆'].map(newGuest))
  const [anna, bo, chen, ding, en, fang] = people
  // Both rooms must be on air before the viewers enter, so this step can't be merged with the next
  // one.
  await Promise.all([anna, bo].map(anchor => startBroadcast(anchor)))
  await Promise.all([chen, ding, en].map(viewer => viewer.enter(anna.id)))
  await fang.enter(bo.id)
  return { anna, bo, chen, ding, en, fang }
}
type Rooms = Awaited<ReturnType<typeof twoRooms>>

const follow = (fan: Guest, anchor: Guest) => fan.phone.post('/userAnchorRelation/addUserAnchor', { followUid: anchor.id })
const apply = (fan: Guest, anchor: Guest) => fan.phone.post('/roomEngine/seat/apply', { roomId: anchor.id })
const respond = (who: Guest, anchor: Guest, requestId: string) => who.phone.post('/roomEngine/seat/respond', { roomId: anchor.id, requestId, agree: true })

/**
 * Follows first, because an application from somebody who doesn't follow the anchor is refused.
 * The request id is known only from the event that reaches the anchor's socket, hence the wait
 * before the answer.
 */
async function takeSeat({ anna, chen }: Rooms): Promise<void> {
  await follow(chen, anna)
  await apply(chen, anna)
  await vi.waitFor(() => expect(anna.last('request')).toBeTruthy())
  expect((await respond(anna, anna, anna.last('request')!.request.requestId)).code).toBe(200)
}

it('counts each viewer of a room once, also one who comes from another room', async () => {
  const { anna, fang } = await twoRooms()
  const count = async () => (await anna.phone.get(`/imUserInfo/getRoomUserInfo?roomId=${anna.id}`)).data.total
  // Three viewers are chen, ding and en; the anchor is in the room too but isn't counted. fang
  // then arrives from the other room and makes it four, and entering a second time leaves it at
  // four.
  expect(await count()).toBe(3)
  await fang.enter(anna.id)
  expect(await count()).toBe(4)
  await fang.enter(anna.id)
  expect(await count()).toBe(4)
})

it('lets fans apply for a seat, and the anchor or a manager answer', async () => {
  const { anna, bo, chen, ding, en } = await twoRooms()
  expect((await apply(chen, anna)).message).toContain('关注')
  await follow(chen, anna)
  expect(await apply(chen, anna)).toMatchObject({ code: 200 })
  await vi.waitFor(() => expect(anna.last('request')).toMatchObject({ roomId: anna.id, request: { userId: chen.id, requestAction: 4 } }))
  const { requestId } = anna.last('request')!.request
  // Joining the room again returns the open seat requests that concern the user.
  const asked = async (who: Guest) => (await who.enter(anna.id)).data.requests.map((request: { requestId: string }) => request.requestId)
  // The applicant and the anchor get the request, but ding, an ordinary viewer, doesn't. The next
  // line checks that he can't answer it either, even when he knows its id.
  expect(await Promise.all([chen, anna, ding].map(asked))).toEqual([[requestId], [requestId], []])
  expect((await respond(ding, anna, requestId)).code).toBe(500)
  expect((await respond(anna, anna, requestId)).code).toBe(200)
  // The anchor's seat comes first and the guest's second. Other tests rely on this order when they
  // read `seats[1]`.
  await vi.waitFor(() => expect(en.seats.map(({ userId }) => userId)).toEqual([anna.id, chen.id]))
  expect(chen.last('settled')).toMatchObject({ result: 'accepted' })

  // An applicant who gets a seat by invitation is no longer listed as an applicant, and can apply again later.
  await follow(ding, anna)
  await apply(ding, anna)
  await anna.phone.post('/roomEngine/seat/invite', { roomId: anna.id, userId: ding.id })
  await vi.waitFor(() => expect(ding.last('request')).toBeTruthy())
  await respond(ding, anna, ding.last('request')!.request.requestId)
  // Accepting the invitation must clear both entries, the invitation and ding's own earlier
  // application. If the application stayed behind, it would show up here.
  expect(await asked(anna)).toEqual([])
  await ding.phone.post('/roomEngine/seat/leave', { roomId: anna.id })
  await apply(ding, anna)
  expect(await asked(anna)).toHaveLength(1)
  // The other room's seat list still holds its anchor alone, so none of the seat changes above
  // went to the wrong room.
  expect(bo.seats.map(({ userId }) => userId)).toEqual([bo.id])
})

it('marks muted microphones, by the guest or by the anchor, also for viewers who join later', async () => {
  const rooms = await twoRooms()
  const { anna, chen, ding, en } = rooms
  await takeSeat(rooms)
  // Two separate flags are at work. chen muting himself sets isMuted, while the anchor muting him
  // through receiveId sets isBanned. When the anchor lifts his part further down, isMuted stays
  // true, so the guest's own choice survives.
  await chen.write(anna.id, ROOM_MESSAGE_TYPE.microphoneOff, '您静音了')
  await anna.write(anna.id, ROOM_MESSAGE_TYPE.microphoneOff, '您被禁麦了', { receiveId: chen.id })
  expect((await ding.write(anna.id, ROOM_MESSAGE_TYPE.microphoneOff, '您被禁麦了', { receiveId: anna.id })).code).toBe(500)
  // Entering again returns the current seats over HTTP, which shows what a late viewer gets
  // without having heard the earlier events.
  expect((await en.enter(anna.id)).data.seats[1]).toMatchObject({ isBanned: true, isMuted: true })
  await anna.write(anna.id, ROOM_MESSAGE_TYPE.microphoneOn, '您的麦解禁了', { receiveId: chen.id })
  expect((await en.enter(anna.id)).data.seats[1]).toMatchObject({ isBanned: false, isMuted: true })
})

it('names the real author, sends messages in the same order to everybody, and rejects messages from outside the room', async () => {
  const { anna, bo, chen, ding, en, fang } = await twoRooms()
  // The awaits inside the array run one after the other, so the first message is finished before
  // the second is sent, and the comparison of their numbers is meaningful.
  const [first, second] = [await chen.write(anna.id, ROOM_MESSAGE_TYPE.chat, '你好'), await ding.write(anna.id, ROOM_MESSAGE_TYPE.chat, '大家好')]
  expect(second.data.number).toBeGreaterThan(first.data.number)
  // Matching against an array also checks its length, so this fails on a duplicate, a missing
  // message or a swapped order as well as on a forged name or grade.
  await vi.waitFor(() => expect(en.texts(anna.id).filter(({ type }) => type === ROOM_MESSAGE_TYPE.chat)).toMatchObject([{ name: chen.name, isSuper: false, grade: 0, content: '你好' }, { name: ding.name }]))
  expect(fang.texts(anna.id)).toEqual([])
  expect((await ding.write(anna.id, ROOM_MESSAGE_TYPE.direction, '0')).code).toBe(500)
  expect((await ding.write(anna.id, ROOM_MESSAGE_TYPE.danmaku, '飞')).message).toContain('弹幕')
  expect((await ding.write(bo.id, ROOM_MESSAGE_TYPE.chat, '隔壁')).code).toBe(500)
  // Sends 200 messages at once and expects at least one refusal, not an exact count. ding's
  // message afterwards must still pass, which shows that one user's flood doesn't use up the
  // allowance of the others.
  const flood = await Promise.all(Array.from({ length: 200 }, () => en.write(anna.id, ROOM_MESSAGE_TYPE.chat, '刷屏')))
  expect(flood.map(({ message }) => message)).toContain('操作过于频繁，请稍后再试')
  expect((await ding.write(anna.id, ROOM_MESSAGE_TYPE.chat, '别刷了')).code).toBe(200)
})

it('lets a manager disable the chat of viewers, but not of the anchor', async () => {
  const { anna, ding, en } = await twoRooms()
  // The writer and the target vary, so the same message covers three cases: a viewer may not
  // forbid anybody, a manager may not forbid the anchor, and a manager may forbid a viewer.
  const forbid = (who: Guest, whom: Guest) => who.write(anna.id, ROOM_MESSAGE_TYPE.forbid, '禁言', { userID: whom.id, muteTime: 7200 })
  expect((await forbid(ding, en)).code).toBe(500)
  await anna.phone.post('/imRoomManage/addRoomManage', { roomId: anna.id, manageId: ding.id })
  expect((await forbid(ding, anna)).code).toBe(500)
  expect((await forbid(ding, en)).code).toBe(200)
  expect((await en.write(anna.id, ROOM_MESSAGE_TYPE.chat, '喂')).message).toBe('you have been forbidden to speak')
})

it('removes a banned or blocked user at once, and hides the room from them everywhere', async () => {
  const { anna, chen, ding, en } = await twoRooms()
  // Sent by ding, who is first an ordinary viewer and is refused, then a manager and is accepted.
  // The request itself is the same both times.
  const shutOut = () => ding.phone.post('/imBlackUser/addImBlackUser', { roomId: anna.id, uid: ding.id, blackUid: en.id })
  expect((await shutOut()).code).not.toBe(200)
  await anna.phone.post('/imRoomManage/addRoomManage', { roomId: anna.id, manageId: ding.id })
  expect((await shutOut()).code).toBe(200)
  // chen is made a manager before the anchor blocks him through the general blacklist. The manager
  // list must then hold ding alone, so a block also ends the role.
  await anna.phone.post('/imRoomManage/addRoomManage', { roomId: anna.id, manageId: chen.id })
  await anna.phone.request('DELETE', `/friend/blacklist/${chen.id}`)
  expect((await anna.phone.get(`/imRoomManage/roomManageList?roomId=${anna.id}`)).data).toMatchObject([{ manageId: ding.id }])
  // en was shut out by a manager and chen blocked by the anchor. Both ways must lead to the same
  // result: removal, refused entry, no room details and no entry in the list.
  for (const banned of [en, chen]) {
    await vi.waitFor(() => expect(banned.last('kickedOut')).toBeTruthy())
    expect(await banned.enter(anna.id)).toMatchObject({ code: 600, message: '您已被主播拉黑' })
    expect((await banned.phone.get(`/imRoomInfo/getUserImRoomInfo?roomId=${anna.id}`)).code).toBe(600)
    // Asks for a large page, so that the room's absence isn't just the effect of a short first
    // page filled with rooms from other tests.
    expect((await banned.phone.get('/imRoomInfo/list?size=100')).data.content.map(({ uid }: { uid: number }) => uid)).not.toContain(anna.id)
  }
})

it('frees the seat of a guest who leaves or falls silent, and ends the room when the anchor falls silent', async () => {
  const rooms = await twoRooms()
  const { anna, bo, chen, ding, fang } = rooms
  await takeSeat(rooms)
  await vi.waitFor(() => expect(ding.seats).toHaveLength(2))
  // A late request to end an earlier broadcast must not end this one.
  await anna.phone.post('/imRoomInfo/leaveImRoom', { roomCode: 'earlier' })
  expect((await bo.phone.get(`/imRoomInfo/getUserImRoomInfo?roomId=${anna.id}`)).code).toBe(200)

  // Type 2 takes chen out of the room, and his seat must go with him, which ding sees as a list
  // with the anchor alone.
  chen.say({ type: 2, data: { roomId: String(anna.id) } })
  await vi.waitFor(() => expect(ding.seats.map(({ userId }) => userId)).toEqual([anna.id]))
  // Passes a time 91 seconds ahead instead of waiting, so participants last heard from just now
  // count as silent. This reaches both rooms: fang, who is in bo's room, hears the dismissal, and
  // anna's room is gone as well.
  handleHeartbeatTimeouts(performance.now() + 91_000)
  await vi.waitFor(() => expect(fang.last('dismissed')).toBeTruthy())
  expect((await bo.phone.get(`/imRoomInfo/getUserImRoomInfo?roomId=${anna.id}`)).code).toBe(500)
  // The summary is still available after the timeout has ended the room. The audience is chen,
  // ding and en, so 3, and only chen followed the anchor in takeSeat, so both fan figures are 1.
  expect((await anna.phone.post('/imRoomInfo/leaveImRoom')).data).toMatchObject({ audienceNum: 3, watchFansNum: 1, increaseFans: 1 })
})

it('admits only the viewers whom the room is meant for', async () => {
  const [anna, bo, chen] = await Promise.all(['安娜', '博文', '晨曦'].map(newGuest))
  expect((await anna.phone.post('/imRoomInfo/add', room(anna.id, { viewAuthority: 2 }))).message).toContain('会员')

  // User 1 has a membership, which anchors need for a room with a password.
  const { data: { token } } = await server.phone().post('/dev/signIn', { userId: 1 })
  const member = await new Guest(1, '陈雨', server.phone(token), token).connect()
  // The password is created before the broadcast that uses it, and the test keeps it to try a
  // wrong and a right entry later.
  const { data: password } = await member.phone.post('/imRoomInfo/createImRoomCOde')
  await startBroadcast(member, { viewAuthority: 2 })
  // Without the password bo can't enter, yet he may still learn that the room exists and that it
  // needs one. The details that he would need to join are held back until he has typed it.
  expect((await bo.enter(1)).code).toBe(600)
  expect((await bo.phone.get('/imRoomInfo/getUserImRoomInfo?roomId=1')).data).toMatchObject({ viewAuthority: 2, extend: '' })
  const listed = async () => (await bo.phone.get('/imRoomInfo/list')).data.content.find(({ uid }: { uid: number }) => uid === 1)
  expect(await listed()).toMatchObject({ extend: '', roomCode: '' })
  const type = (digits: string) => bo.phone.get(`/imRoomInfo/verifyImRoomCOde?roomId=1&imRoomPwd=${digits}`)
  // Picks a wrong guess that is sure to differ from the generated password: 000000 normally, or
  // 111111 if the password happens to be 000000.
  expect((await type(password === '000000' ? '111111' : '000000')).code).toBe(500)
  expect((await type(password)).code).toBe(200)
  expect((await bo.enter(1)).code).toBe(200)
  expect(await listed()).not.toMatchObject({ extend: '' })

  // Now the room is for chosen users, and bo and chen are both on the list. The position has more
  // decimals than viewers may see: they get one decimal, so 30.2741702 becomes 30.3 and 120.1551
  // becomes 120.2.
  await startBroadcast(member, { viewAuthority: 1, uidList: [chen.id, bo.id], lat: 30.2741702, lng: 120.1551 })
  // Only the anchor may know the exact position.
  const positionFor = async ({ phone }: Guest) => (await phone.get('/imRoomInfo/getUserImRoomInfo?roomId=1')).data
  expect([await positionFor(member), await positionFor(chen)]).toMatchObject([{ lat: 30.2741702, lng: 120.1551 }, { lat: 30.3, lng: 120.2 }])
  // bo is on the list but now blocked, and the block wins. anna was never on the list, so only
  // chen gets in. The stored list loses bo too, as the next check shows.
  await member.phone.request('DELETE', `/friend/blacklist/${bo.id}`)
  expect([(await bo.enter(1)).code, (await anna.enter(1)).code, (await chen.enter(1)).code]).toEqual([600, 600, 200])
  expect((await member.phone.get('/imViewAuthority/getViewAuthorityList')).data.map(({ id }: { id: number }) => id)).toEqual([chen.id])

  // Super users may enter any room invisibly, and stay invisible after reconnecting.
  await server.phone().post('/dev/live', { userId: anna.id, isSuperUser: true })
  // Only this first entry asks for hiding. The presence message and the second entry say nothing
  // about it, so they test that the server remembers it.
  await anna.phone.get('/roomEngine/enter?roomId=1&isHiding=1')
  anna.say({ type: 1, data: { roomId: '1' } })
  await anna.enter(1)
  // Super users also stay invisible if the server has removed them and their next message is a heartbeat.
  const seen = () => chen.phone.get('/imUserInfo/getRoomUserInfo?roomId=1').then(({ data }) => data.total)
  // Type 2 takes anna out and the heartbeat, type 3, brings her back. Neither mentions hiding, and
  // the count must still be 1, which is chen.
  anna.say({ type: 2, data: { roomId: '1' } })
  anna.say({ type: 3, data: { roomId: '1' } })
  await vi.waitFor(async () => expect(await anna.write(1, ROOM_MESSAGE_TYPE.chat, ' ')).toMatchObject({ message: '无法发送该消息' }))
  expect(await seen()).toBe(1)
  expect((await chen.phone.post('/imRoomInfo/superUserCloseRoom', { roomId: 1 })).code).toBe(500)
  expect((await anna.phone.post('/imRoomInfo/stopLiveBroadcast', { roomId: 1, stopType: 1 })).code).toBe(200)
  // A super user's stop has a lasting effect: the anchor can't simply open a new room afterwards.
  expect((await member.phone.post('/imRoomInfo/add', room(1))).message).toContain('禁播')
})

it('rejects oversized room data, which would slow down the list of rooms', async () => {
  const anna = await newGuest('安娜')
  const long = 'x'.repeat(100_000)
  for (const more of [{ bgImg: `https://a.b/${long}` }, { extend: JSON.stringify({ direction: 1, imInfo: long }) }])
    expect((await anna.phone.post('/imRoomInfo/add', room(anna.id, more))).code).not.toBe(200)
  // Needs a room on air, so that the update below is refused for its size and not because there is
  // no room to update.
  await startBroadcast(anna)
  expect((await anna.phone.post('/imRoomInfo/updateExtend', { extend: JSON.stringify({ direction: 1, imInfo: long }) })).code).not.toBe(200)
})

it('charges a gift once, and only if it arrives and the sender has enough diamonds', async () => {
  const [anna, bo] = await Promise.all(['安娜', '博文'].map(newGuest))
  await server.phone().post('/dev/purse', { userId: bo.id, diamonds: 50 })
  await startBroadcast(anna)
  await bo.enter(anna.id)
  const { data: { roomCode } } = await bo.phone.get(`/imRoomInfo/getUserImRoomInfo?roomId=${anna.id}`)
  // Sends gift 3, which costs 10 diamonds. The code names the broadcast that the gift is meant
  // for, and the request id, added only when a call gives one, marks a repeated request.
  const give = (giftNum: number, code = roomCode, number = '') => bo.phone.post(`/imUserGiftInfo/userGiveGift${number && `?requestId=${number}`}`, { giftId: 3, giftNum, roomId: anna.id, roomCode: code, receiveKey: get_encryption(String(anna.id), getOrCreateAesKey()) })
  // Three gifts cost 30 of the 50 diamonds and leave 20. The repeat with the same request id must
  // also answer 20 rather than charge again. Another three without that id would cost 30 and are
  // refused.
  expect((await give(3, roomCode, 'a')).data).toMatchObject({ integralBalance: 20 })
  expect((await give(3, roomCode, 'a')).data).toMatchObject({ integralBalance: 20 })
  expect((await give(3)).message).toBe('钻石余额不足')
  expect((await give(1, 'another')).code).toBe(500)
  expect((await give(-2)).code).toBe(500)
  // Still 30, so neither the repeat nor the refused gifts were credited to the anchor.
  expect((await anna.phone.get('/imRoomInfo/getRoomGiftTotal')).data).toEqual({ giftTotal: 30 })
})

it('announces a broadcast until its last scheduled time', async () => {
  const [anna, bo] = await Promise.all(['安娜', '博文'].map(newGuest))
  const HOUR_MS = 3600_000
  const today = startOfChinaDay(Date.now())
  const lastDay = today + 2 * DAY_MS
  // Opens tomorrow at 20:00 and repeats on all seven days. The expiration is the start of the day
  // after, and that whole day still counts, so the last scheduled time is 20:00 on lastDay.
  const foreshow = { openRoomTime: formatChinaTime(today + DAY_MS + 20 * HOUR_MS), expirationTime: formatChinaTime(lastDay), repeatTime: '1,2,3,4,5,6,7' }
  expect((await anna.phone.post('/imRoomForeshow/addOrUpdateForeshow', foreshow)).code).toBe(200)
  const listed = async ({ phone }: Guest) => (await phone.get(`/imRoomForeshow/list?userId=${anna.id}`)).data.content
  const [{ id }] = await listed(bo)
  const reserve = async () => (await bo.phone.post('/imUserForeshow/userForeshow', { id })).code
  // Gives what bo sees, what the anchor sees, and the result of a reservation, in this order.
  const isKnown = async () => [(await listed(bo)).length, (await listed(anna)).length, await reserve()]

  // Moves add up. The first one leads to 19:00 on lastDay, an hour before the last start, so
  // everything is still open.
  await anna.phone.post('/dev/clock', { ms: lastDay + 19 * HOUR_MS - Date.now() })
  expect(await isKnown()).toEqual([1, 1, 200])
  // Two more hours make it 21:00. The last start has passed, so bo no longer sees the announcement
  // or can reserve, while the anchor still sees it.
  await anna.phone.post('/dev/clock', { ms: 2 * HOUR_MS })
  expect(await isKnown()).toEqual([0, 1, 500])
  // Four more hours lead to 01:00 on the following day, when it is gone for the anchor as well.
  // Nothing moves the clock back, so a test added after this one would run with the shifted time.
  await anna.phone.post('/dev/clock', { ms: 4 * HOUR_MS })
  expect(await isKnown()).toEqual([0, 0, 500])
})
