import type { Call, Routes } from '../../kernel'
import type { Read } from '@/common/read'
import type { AudiencePage, EngineAccount, FollowedAnchor, GiftAccount, GiftNews, ImGift, ImUserInfo, RoomManager, RoomUserCard, userPage } from '@/wire/live'
import type { EasyUser } from '@/wire/user'
import { get_encryption } from '@/common/account/encryption'
import { MOST_MANAGERS } from '@/wire/live'
import { ACTION } from '@/wire/packets'
import { now } from '../../clock'
import { avatarOf, originOf } from '../../files/addresses'
import { mention, mentionAll, viewersOf } from '../../live/audience'
import { isFor, isSafe, isSuperUser, manages, mayEnter } from '../../live/entrance'
import { accountOf, GIFTS, give } from '../../live/gifts'
import { houseOf } from '../../live/house'
import { tell } from '../../live/lines'
import { goOut } from '../../live/presence'
import { Refusal } from '../../refusal'
import { aesKey } from '../../settings'
import { broadcasts, findManager, findShutOut, findVisit, lastChoiceOf, managers, managersOf, roomOf, shutOuts } from '../../world/live'
import { friendsOf, nameOf, users } from '../../world/people'
import { fansOf, findRelation, followedBy } from '../../world/relations'

const MOST_LIKES = 1000

/** The open room that the request names. Who asks is in it, or has been: what was tapped last there still counts. */
function inside({ actor, fields }: Call) {
  const house = houseOf(fields.number('roomId'))
  if (!house)
    throw new Refusal('直播已结束')
  const broadcast = mayEnter(actor.id, house.anchor)
  if (!house.people.has(actor.id) && !findVisit(broadcast.id, actor.id))
    throw new Refusal('您不在该直播间中')
  return { house, broadcast }
}

/** What somebody tapped in a room belongs to it, even when it arrives after its giver has left. */
function visited(call: Call): ReturnType<typeof inside> {
  const { actor, fields } = call
  const house = houseOf(fields.number('roomId'))
  const broadcast = house && mayEnter(actor.id, house.anchor)
  return house && broadcast && findVisit(broadcast.id, actor.id) ? { house, broadcast } : inside(call)
}

function viewer(call: Call, anchor: number, uid: number, diamonds: number): ImUserInfo {
  return { uid, name: nameOf(uid), avatar: avatarOf(call, uid), grade: users.get(uid)?.imGrade ?? 0, userGiftNum: diamonds, isSuperUser: isSuperUser(uid), isManage: manages(anchor, uid) }
}

function audience(route: Routes): void {
  route.get('/imUserInfo/getRoomUserInfo', (call): AudiencePage => {
    const { house: { anchor, ...house } } = inside(call)
    const { actor, fields } = call
    const viewers = viewersOf({ anchor, ...house })
    const size = Math.min(200, Math.max(1, fields.number('size', 200)))
    const from = (Math.max(1, fields.number('currentPage', 1)) - 1) * size
    const own = viewers.findIndex(({ uid }) => uid === actor.id)
    return {
      total: viewers.length,
      userInfoList: viewers.slice(from, from + size).map(({ uid, diamonds }) => viewer(call, anchor, uid, diamonds)),
      imMeInfo: own < 0 ? undefined : { ...viewer(call, anchor, actor.id, viewers[own].diamonds), index: own + 1 },
    }
  })
  route.get('/imUserInfo/userGive', (call) => {
    const { house, broadcast } = visited(call)
    const likes = call.fields.number('giveNumber')
    if (!Number.isSafeInteger(likes) || likes < 1 || likes > MOST_LIKES)
      throw new Refusal('点赞失败')
    const { giveNum } = broadcasts.change(broadcast.id, { giveNum: broadcast.giveNum + likes })
    // Whoever asked reads the answer first.
    setImmediate(() => mentionAll(house, ACTION.liveLikes, house.anchor, { roomId: house.anchor, giveNum }))
  })
  route.get('/user/getImUserInfo', ({ actor, fields }): RoomUserCard => {
    const uid = fields.number('userId')
    const user = users.get(uid)
    if (!user)
      throw new Refusal('用户不存在')
    return {
      userName: user.name,
      isFollow: findRelation(actor.id, uid) ? 0 : 1,
      isSuperUser: isSuperUser(uid),
      isManage: manages(fields.number('roomId', 0), uid),
      isVip: user.isVip,
      userBoundType: user.userBoundType,
      gender: user.gender,
      followCount: followedBy(uid).length,
      fansCount: fansOf(uid).length,
    }
  })
  route.get('/userAnchorRelation/userIsFollowAnchor', ({ actor, fields }): boolean => !!findRelation(actor.id, fields.number('followUid')))
  route.get('/txIm/getRtmpUrl', ({ actor, request }): string => `rtmp://${request.hostname}/live/${actor.id}`)
  route.get('/txIm/genUserSig', (call): EngineAccount => {
    const { id, name } = call.actor
    return { uid: id, userSig: '', username: name, userImg: avatarOf(call, id) }
  })
}

function gifts(route: Routes): void {
  route.get('/imGift/list', (call): ImGift[] => GIFTS.map(gift => ({ ...gift, giftImg: `${originOf(call)}/static/live_broadcast/gift/gift-${gift.id}.svg` })))
  route.get('/imUserGiftInfo/userGradeIntegral', ({ actor }): GiftAccount => accountOf(actor.id))
  route.once.post('/imUserGiftInfo/userGiveGift', (call): GiftAccount => {
    const { house, broadcast } = visited(call)
    const { actor, fields } = call
    const [giftId, giftNum] = [fields.number('giftId'), fields.number('giftNum')]
    // What was tapped for one broadcast isn't paid to the next.
    if (fields.text('roomCode') !== broadcast.roomCode || fields.text('receiveKey') !== get_encryption(String(broadcast.uid), aesKey()) || actor.id === broadcast.uid)
      throw new Refusal('该直播已结束，礼物未送出')
    give(actor.id, broadcast.id, giftId, giftNum)
    const news: GiftNews = { roomId: house.anchor, username: actor.name, giftNum, giftId, avatar: avatarOf(call, actor.id), grade: users.get(actor.id)!.imGrade }
    setImmediate(() => mentionAll(house, ACTION.liveGift, actor.id, news))
    return accountOf(actor.id)
  })
}

function order(route: Routes): void {
  const anchorOnly = ({ actor, fields }: Call) => {
    if (fields.number('roomId') !== actor.id)
      throw new Refusal('只有主播可以操作')
  }
  route.get('/imRoomManage/roomManageList', (call): RoomManager[] =>
    managersOf(call.fields.number('roomId')).map(({ uid }) => ({ manageId: uid, username: nameOf(uid), avatar: avatarOf(call, uid) })))
  route.post('/imRoomManage/isRoomManage', ({ fields }): boolean => manages(fields.number('roomId'), fields.number('manageId')))
  route.post('/imRoomManage/addRoomManage', (call) => {
    anchorOnly(call)
    const [anchor, uid] = [call.actor.id, call.fields.number('manageId')]
    if (!users.get(uid) || uid === anchor)
      throw new Refusal('用户不存在')
    if (findManager(anchor, uid))
      return
    if (managersOf(anchor).length >= MOST_MANAGERS)
      throw new Refusal(`最多设置${MOST_MANAGERS}个管理员`)
    managers.add({ anchor, uid })
    mention(uid, ACTION.liveManagers, anchor, { roomId: anchor, flag: 1 })
  })
  route.post('/imRoomManage/delRoomManage', (call) => {
    anchorOnly(call)
    const [anchor, uid] = [call.actor.id, call.fields.number('manageId')]
    const known = findManager(anchor, uid)
    if (!known)
      return
    managers.remove(known.id)
    mention(uid, ACTION.liveManagers, anchor, { roomId: anchor, flag: 0 })
  })
  route.post('/imBlackUser/addImBlackUser', ({ actor, fields }) => {
    const [anchor, uid] = [fields.number('roomId'), fields.number('blackUid')]
    if (actor.id !== anchor && !manages(anchor, actor.id))
      throw new Refusal('只有主播和管理员可以操作')
    // The anchor may shut out one who managed the room; nobody shuts out a super user.
    if (uid === anchor || isSuperUser(uid) || (actor.id !== anchor && isSafe(anchor, uid)))
      throw new Refusal('暂无权限')
    if (!findShutOut(anchor, uid))
      shutOuts.add({ anchor, uid, by: actor.id, time: now() })
    const known = findManager(anchor, uid)
    if (known)
      managers.remove(known.id)
    const house = houseOf(anchor)
    const person = house?.people.get(uid)
    if (house && person) {
      tell(house, person, { hear: 'kickedOut' })
      goOut(house, uid)
    }
  })
}

/** Whom an anchor can choose, and who of those somebody follows is on air */
function choice(route: Routes): void {
  const easy = (uid: number): EasyUser => ({ id: uid, name: nameOf(uid) })
  route.get('/imViewAuthority/getViewAuthorityList', ({ actor }): EasyUser[] => (lastChoiceOf(actor.id) ?? []).map(easy))
  route.get('/friend/getFriendEasyInfo', ({ actor }): EasyUser[] => friendsOf(actor.id).map(({ fid }) => easy(fid)))
  route.get('/user/getTestUser', ({ actor }): EasyUser => easy(friendsOf(actor.id).at(0)?.fid ?? actor.id))
  route.get('/user/getUserByName', ({ actor, fields }): Read<typeof userPage> => {
    const name = fields.text('name', '').trim().toLowerCase()
    const found = name ? users.all().filter(user => user.id !== actor.id && user.telephone && user.name.toLowerCase().includes(name)) : []
    const size = Math.min(100, Math.max(1, fields.number('size', 30)))
    const from = (Math.max(1, fields.number('currentPage', 1)) - 1) * size
    return { totalElements: found.length, content: found.slice(from, from + size).map(({ id }) => easy(id)) }
  })
  route.get('/userAnchorRelation/getUserAnchorList', ({ actor }): { content: FollowedAnchor[] } => ({
    content: followedBy(actor.id).filter(({ followUid }) => !!roomOf(followUid) && isFor(actor.id, roomOf(followUid)!)).map(({ followUid }) => ({ followUid, name: nameOf(followUid) })),
  }))
}

/** Who is in a live room, what they give, and who keeps order */
export function people(route: Routes) {
  audience(route)
  gifts(route)
  order(route)
  choice(route)
}
