/*
 * Serves a live room's audience list, likes, gifts, managers and bans, and the user lists for
 * choosing who may see a private room. Audience, like and gift requests pass through
 * `getRoomOfViewer`, which returns both the room's state and its stored broadcast. Likes and gifts
 * are saved first and announced to the room afterwards, so a refused request sends nothing.
 * Moderation relies on a room's id being its anchor's user id, so comparing ids tells whether the
 * user is the anchor.
 */
import type { Routes, SignedInRequest } from '../../kernel'
import type { Infer } from '@/common/schema'
import type { AudiencePage, EngineAccount, GiftAccount, GiftPacket, ImGift, ImUserInfo, RoomManager, RoomUserCard, userPage } from '@/wire/live'
import type { EasyUser } from '@/wire/user'
import { get_encryption } from '@/common/account/encryption'
import { MAX_ROOM_MANAGERS } from '@/wire/live'
import { ACTION } from '@/wire/packets'
import { now } from '../../clock'
import { avatarUrl, originOf } from '../../files/urls'
import { ensureCanEnterRoom, isBannedFromRoom, isRoomManager, isRoomStaff, isSuperUser } from '../../live/access'
import { rankVisibleViewers, sendLivePacketToRoom, sendLivePacketToUser } from '../../live/audience'
import { chargeAndRecordGift, GIFTS, gradeAndDiamondsOf } from '../../live/gifts'
import { removeBannedUser } from '../../live/presence'
import { findOrCreateRoomState } from '../../live/roomState'
import { Refusal } from '../../refusal'
import { getOrCreateAesKey } from '../../settings'
import { broadcasts, findBroadcastViewer, findRoomBan, findRoomManager, lastChosenRoomViewersOf, roomBans, roomManagers, roomManagersOf } from '../../world/live'
import { friendsOf, nameOf, users } from '../../world/people'
import { fansOf, findUserFollow, followingOf } from '../../world/userFollows'

const MAX_LIKES = 1000

/**
 * Returns the room on air that the request names, and its broadcast; throws unless the user is in the room or has been.
 * So likes and gifts that arrive just after leaving still count.
 */
function getRoomOfViewer({ actor, fields }: SignedInRequest) {
  const room = findOrCreateRoomState(fields.number('roomId'))
  if (!room)
    throw new Refusal('直播已结束')
  const broadcast = ensureCanEnterRoom(actor.id, room.anchor)
  // The record of past viewers is looked up by broadcast, so having watched an earlier broadcast
  // of the same anchor isn't enough.
  if (!room.participants.has(actor.id) && !findBroadcastViewer(broadcast.id, actor.id))
    throw new Refusal('您不在该直播间中')
  return { room, broadcast }
}

/**
 * The diamonds are passed in because they come from the audience ranking, which the caller already
 * has. `isManage` applies to this anchor's room only, and a user who isn't found gets grade 0.
 */
function toImUserInfo(request: SignedInRequest, anchor: number, uid: number, diamonds: number): ImUserInfo {
  return { uid, name: nameOf(uid), avatar: avatarUrl(request, uid), grade: users.get(uid)?.imGrade ?? 0, userGiftNum: diamonds, isSuperUser: isSuperUser(uid), isManage: isRoomManager(anchor, uid) }
}

export function liveViewerAndFollowRoutes(route: Routes) {
  route.get('/imUserInfo/getRoomUserInfo', (request): AudiencePage => {
    const { room: { anchor, ...room } } = getRoomOfViewer(request)
    const { actor, fields } = request
    const viewers = rankVisibleViewers({ anchor, ...room })
    // The size is held between 1 and 200 and the page is at least 1, so the offset can't be
    // negative: page 3 with size 50 starts at 100.
    const size = Math.min(200, Math.max(1, fields.number('size', 200)))
    const from = (Math.max(1, fields.number('currentPage', 1)) - 1) * size
    // Searches the whole ranking, not just the page, so users get their own rank with every page.
    // A user who isn't among the visible viewers gets no `imMeInfo`; otherwise the index counts
    // from 1.
    const ownIndex = viewers.findIndex(({ uid }) => uid === actor.id)
    return {
      total: viewers.length,
      userInfoList: viewers.slice(from, from + size).map(({ uid, diamonds }) => toImUserInfo(request, anchor, uid, diamonds)),
      imMeInfo: ownIndex < 0 ? undefined : { ...toImUserInfo(request, anchor, actor.id, viewers[ownIndex].diamonds), index: ownIndex + 1 },
    }
  })
  route.get('/imUserInfo/userGive', (request) => {
    const { room, broadcast } = getRoomOfViewer(request)
    const likes = request.fields.number('giveNumber')
    // The integer check also refuses NaN and fractions, and the lower limit keeps a request from
    // reducing the total.
    if (!Number.isSafeInteger(likes) || likes < 1 || likes > MAX_LIKES)
      throw new Refusal('点赞失败')
    // Nothing is awaited between reading the broadcast and saving the sum, so simultaneous
    // requests can't overwrite each other's likes. The packet carries the new total, not the likes
    // added.
    const { giveNum } = broadcasts.change(broadcast.id, { giveNum: broadcast.giveNum + likes })
    // Notifies the room a moment later: packets to many viewers would delay the response to this request.
    setImmediate(() => sendLivePacketToRoom(room, ACTION.liveLikes, room.anchor, { roomId: room.anchor, giveNum }))
  })
  route.get('/user/getImUserInfo', ({ actor, fields }): RoomUserCard => {
    const uid = fields.number('userId')
    const user = users.get(uid)
    if (!user)
      throw new Refusal('用户不存在')
    // `isFollow` is inverted: 0 means that the user already follows this person.
    return {
      userName: user.name,
      isFollow: findUserFollow(actor.id, uid) ? 0 : 1,
      isSuperUser: isSuperUser(uid),
      isManage: isRoomManager(fields.number('roomId', 0), uid),
      isVip: user.isVip,
      userBoundType: user.userBoundType,
      gender: user.gender,
      followCount: followingOf(uid).length,
      fansCount: fansOf(uid).length,
    }
  })
  route.get('/userAnchorRelation/userIsFollowAnchor', ({ actor, fields }): boolean => !!findUserFollow(actor.id, fields.number('followUid')))
  route.get('/txIm/getRtmpUrl', ({ actor, request }): string => `rtmp://${request.hostname}/live/${actor.id}`)
  route.get('/txIm/genUserSig', (request): EngineAccount => {
    const { id, name } = request.actor
    return { uid: id, userSig: '', username: name, userImg: avatarUrl(request, id) }
  })
}

export function liveGiftRoutes(route: Routes) {
  // The picture's address is built for each request, so it has the origin under which the app
  // reached the server.
  route.get('/imGift/list', (request): ImGift[] => GIFTS.map(gift => ({ ...gift, giftImg: `${originOf(request)}/static/live_broadcast/gift/gift-${gift.id}.svg` })))
  route.get('/imUserGiftInfo/userGradeIntegral', ({ actor }): GiftAccount => gradeAndDiamondsOf(actor.id))
  route.once.post('/imUserGiftInfo/userGiveGift', (request): GiftAccount => {
    const { room, broadcast } = getRoomOfViewer(request)
    const { actor, fields } = request
    const [giftId, giftNum] = [fields.number('giftId'), fields.number('giftNum')]
    // A late request with a gift for an earlier broadcast must not be charged for this one.
    if (fields.text('roomCode') !== broadcast.roomCode || fields.text('receiveKey') !== get_encryption(String(broadcast.uid), getOrCreateAesKey()) || actor.id === broadcast.uid)
      throw new Refusal('该直播已结束，礼物未送出')
    // Comes before the packet is scheduled, so if the charge is refused the room doesn't see the
    // gift.
    chargeAndRecordGift(actor.id, broadcast.id, giftId, giftNum)
    // The grade is read after the charge, so a grade that this gift raised is already in the
    // packet.
    const giftPacket: GiftPacket = { roomId: room.anchor, username: actor.name, giftNum, giftId, avatar: avatarUrl(request, actor.id), grade: users.get(actor.id)!.imGrade }
    setImmediate(() => sendLivePacketToRoom(room, ACTION.liveGift, actor.id, giftPacket))
    return gradeAndDiamondsOf(actor.id)
  })
}

export function liveModerationRoutes(route: Routes) {
  // Needs no lookup, as the room's id is the anchor's id. After it has passed, the handlers use
  // the user's own id as the anchor.
  const ensureIsAnchor = ({ actor, fields }: SignedInRequest) => {
    if (fields.number('roomId') !== actor.id)
      throw new Refusal('只有主播可以操作')
  }
  route.get('/imRoomManage/roomManageList', (request): RoomManager[] =>
    roomManagersOf(request.fields.number('roomId')).map(({ uid }) => ({ manageId: uid, username: nameOf(uid), avatar: avatarUrl(request, uid) })))
  route.post('/imRoomManage/isRoomManage', ({ fields }): boolean => isRoomManager(fields.number('roomId'), fields.number('manageId')))
  route.post('/imRoomManage/addRoomManage', (request) => {
    ensureIsAnchor(request)
    const [anchor, uid] = [request.actor.id, request.fields.number('manageId')]
    // Also keeps anchors from becoming managers of their own rooms.
    if (!users.get(uid) || uid === anchor)
      throw new Refusal('用户不存在')
    // Returns before the limit is checked, so repeating a request succeeds even when the list is
    // full, and the manager isn't notified twice.
    if (findRoomManager(anchor, uid))
      return
    if (roomManagersOf(anchor).length >= MAX_ROOM_MANAGERS)
      throw new Refusal(`最多设置${MAX_ROOM_MANAGERS}个管理员`)
    roomManagers.add({ anchor, uid })
    // Flag 1 tells the user of the appointment; `/imRoomManage/delRoomManage` sends 0 for the
    // dismissal.
    sendLivePacketToUser(uid, ACTION.liveManagers, anchor, { roomId: anchor, flag: 1 })
  })
  route.post('/imRoomManage/delRoomManage', (request) => {
    ensureIsAnchor(request)
    const [anchor, uid] = [request.actor.id, request.fields.number('manageId')]
    const manager = findRoomManager(anchor, uid)
    // Someone who isn't a manager needs no removal and gets no packet.
    if (!manager)
      return
    roomManagers.remove(manager.id)
    sendLivePacketToUser(uid, ACTION.liveManagers, anchor, { roomId: anchor, flag: 0 })
  })
  route.post('/imBlackUser/addImBlackUser', ({ actor, fields }) => {
    // Unlike in the manager routes, the anchor may be someone other than the user here, because
    // managers can ban on the anchor's behalf.
    const [anchor, uid] = [fields.number('roomId'), fields.number('blackUid')]
    if (actor.id !== anchor && !isRoomManager(anchor, actor.id))
      throw new Refusal('只有主播和管理员可以操作')
    // The anchor may also ban managers of the room; nobody may ban a super user.
    if (uid === anchor || isSuperUser(uid) || (actor.id !== anchor && isRoomStaff(anchor, uid)))
      throw new Refusal('暂无权限')
    // An existing ban keeps its original author and time.
    if (!findRoomBan(anchor, uid))
      roomBans.add({ anchor, uid, by: actor.id, time: now() })
    // Runs for an existing ban too, so repeating the request still removes a banned user who is in
    // the room.
    removeBannedUser(anchor, uid)
  })
}

/** Endpoints for choosing who may see a private room */
export function privateRoomViewerRoutes(route: Routes) {
  const toEasyUser = (uid: number): EasyUser => ({ id: uid, name: nameOf(uid) })
  // Anchors who have never chosen viewers get an empty list. Users banned since the last choice
  // are left out, so they aren't offered again.
  route.get('/imViewAuthority/getViewAuthorityList', ({ actor }): EasyUser[] => (lastChosenRoomViewersOf(actor.id) ?? []).filter(uid => !isBannedFromRoom(actor.id, uid)).map(toEasyUser))
  route.get('/friend/getFriendEasyInfo', ({ actor }): EasyUser[] => friendsOf(actor.id).map(({ fid }) => toEasyUser(fid)))
  // Takes the first friend, or the users themselves if they have none, so there is always a
  // result.
  route.get('/user/getTestUser', ({ actor }): EasyUser => toEasyUser(friendsOf(actor.id).at(0)?.fid ?? actor.id))
  route.get('/user/getUserByName', ({ actor, fields }): Infer<typeof userPage> => {
    const name = fields.text('name', '').trim().toLowerCase()
    // An empty name has to be caught first, because every name contains the empty string and all
    // users would match. The search ignores case, so 'ab' finds 'ABC', and it skips the user who
    // is asking and users without a telephone number.
    const matches = name ? users.all().filter(user => user.id !== actor.id && user.telephone && user.name.toLowerCase().includes(name)) : []
    const size = Math.min(100, Math.max(1, fields.number('size', 30)))
    const from = (Math.max(1, fields.number('currentPage', 1)) - 1) * size
    // `totalElements` counts all matches, not just this page. A page past the end has empty
    // content.
    return { totalElements: matches.length, content: matches.slice(from, from + size).map(({ id }) => toEasyUser(id)) }
  })
}
