/*
 * Answers the app's requests about live rooms: listing them, entering them, starting and ending a
 * broadcast, managing its password, and moderation by super users. A room has no number of its
 * own: `roomId` is the anchor's user id, which `currentBroadcastOf` turns into the broadcast now
 * on air. Starting one runs its checks, ends the anchor's earlier broadcast, stores the new
 * record, creates the room's state and finally tells the followers. Room data leaves through
 * `toImRoomInfo`, which adapts it to the user who asks. Passwords and bans are kept per user,
 * outside the broadcast, so they outlast it.
 */
import type { Routes, SignedInRequest } from '../../kernel'
import type { Broadcast } from '../../world/live'
import type { Infer } from '@/common/schema'
import type { AnchorEndData, FollowedAnchor, ImRoomInfo, RoomEntryCheck, roomGiftTotal, roomPage } from '@/wire/live'
import { randomBytes, randomInt } from 'node:crypto'
import { tryParseJson } from '@/common/json'
import { tryParseWithSchema } from '@/common/schema'
import { ROOM_CATEGORY, ROOM_TYPE, ROOM_VISIBILITY, roomExtend, SEAT_COUNT } from '@/wire/live'
import { now } from '../../clock'
import { isUrlShortEnough } from '../../fields'
import { avatarUrl, originOf } from '../../files/urls'
import { canEnterWithoutPassword, canSeeRoomInfo, ensureBroadcastVisible, isSuperUser } from '../../live/access'
import { endBroadcastAndPay, notifyFollowersOfLiveChange, summarizeLastBroadcast } from '../../live/presence'
import { findOrCreateRoomState } from '../../live/roomState'
import { Refusal } from '../../refusal'
import { ensureRightAndNotLocked } from '../../signIn/attempts'
import { broadcastingBans, broadcasts, broadcastsOnAir, broadcastViewersOf, currentBroadcastOf, roomPasswords } from '../../world/live'
import { linkedPartnerOf, membershipDaysLeft } from '../../world/partners'
import { nameOf } from '../../world/people'
import { followingOf } from '../../world/userFollows'

/**
 * The result depends on who asks: join data, position and chosen viewers differ between the anchor
 * and others. It must therefore not be reused for another user's request.
 */
function toImRoomInfo(broadcast: Readonly<Broadcast>, request: SignedInRequest): ImRoomInfo {
  const { uid, liveTitle, bgImg, lat, lng, pname, cityName, adName, viewAuthority, type, maxSeatCount, version, giveNum } = broadcast
  // Users who haven't entered the room's password don't get the data that the app needs to join.
  const { extend, roomCode } = canEnterWithoutPassword(request.actor.id, broadcast) ? broadcast : { extend: '', roomCode: '' }
  const avatar = avatarUrl(request, uid)
  // The anchor agreed to show the city, not the exact position.
  const roundUnlessOwn = (degrees?: number) => degrees === undefined || uid === request.actor.id ? degrees : Number(degrees.toFixed(1))
  // An empty cover falls back to the avatar, and a full URL is passed on unchanged. For other
  // users a latitude of 31.2304 becomes 31.2, while a missing one stays undefined.
  return {
    uid,
    name: nameOf(uid),
    liveTitle,
    avatar,
    // The covers of sample rooms are stored as paths; the app needs them with the server's address.
    bgImg: bgImg.startsWith('/') ? originOf(request) + bgImg : bgImg || avatar,
    lat: roundUnlessOwn(lat),
    lng: roundUnlessOwn(lng),
    pname,
    cityName,
    adName,
    viewAuthority,
    // Only the anchor may see who was chosen as a viewer of a private room.
    uidList: uid === request.actor.id ? broadcast.uidList : [],
    type,
    maxSeatCount,
    extend,
    version,
    roomCode,
    giveNum,
    userSeeTotal: broadcastViewersOf(broadcast.id).length,
  }
}

/**
 * Password rooms are left out of the daily and voice categories and have one of their own. An
 * unknown category number filters nothing, just like a request without one.
 */
const isOfCategory = ({ type, viewAuthority, pname, cityName }: Readonly<Broadcast>, { fields }: SignedInRequest): boolean => {
  switch (fields.number('type', ROOM_CATEGORY.all)) {
    case ROOM_CATEGORY.daily:
      return type === ROOM_TYPE.video && viewAuthority !== ROOM_VISIBILITY.password
    case ROOM_CATEGORY.voice:
      return type === ROOM_TYPE.voice && viewAuthority !== ROOM_VISIBILITY.password
    case ROOM_CATEGORY.password:
      return viewAuthority === ROOM_VISIBILITY.password
    case ROOM_CATEGORY.city:
      // A broadcast without a city never matches, so two empty names don't count as equal. The
      // province only matters if the broadcast has one; when the request omits it, the broadcast's
      // own value is the default and the comparison succeeds.
      return !!cityName && cityName === fields.text('cityName', '') && (!pname || pname === fields.text('pname', pname))
    default:
      return true
  }
}

function listRooms(request: SignedInRequest): Infer<typeof roomPage> {
  const { actor, fields } = request
  // Without a search text this is an empty string, which every title includes, so the title filter
  // then lets everything through.
  const title = fields.text('liveTitle', '').trim().toLowerCase()
  // Newest first; the id decides between equal start times, so that the order stays the same from
  // one page request to the next.
  const matches = broadcastsOnAir()
    .filter(broadcast => broadcast.uid !== actor.id && canSeeRoomInfo(actor.id, broadcast) && isOfCategory(broadcast, request))
    .filter(({ liveTitle, uid }) => [liveTitle, nameOf(uid)].some(text => text.toLowerCase().includes(title)))
    .sort((one, other) => other.startTime - one.startTime || other.id - one.id)
  // Out-of-range values are corrected instead of refused: page 0 becomes 1, size 0 becomes 1 and
  // size 1000 becomes 200.
  const [page, size] = [Math.max(1, fields.number('currentPage', 1)), Math.min(200, Math.max(1, fields.number('size', 10)))]
  // The total counts the matches before paging. Page 3 with size 10 takes the indexes 20 to 29,
  // and a page past the end is empty.
  return { totalElements: matches.length, content: matches.slice((page - 1) * size, page * size).map(broadcast => toImRoomInfo(broadcast, request)) }
}

/**
 * Stands in `until` where a time is otherwise stored. It's smaller than any current time, so it
 * needs its own test before the comparison with the clock; otherwise it would look like an expired
 * ban.
 */
const FOR_EVER = -1

function ensureMayBroadcast(uid: number): void {
  const until = broadcastingBans.get(uid)?.until
  if (until === FOR_EVER)
    throw new Refusal('您已被永久禁播')
  // Rounded up, so that 61 seconds show as 2 minutes and the last second as 1, never as 0. An
  // expired ban may stay stored, because it no longer passes this condition.
  if (until && until > now())
    throw new Refusal(`您已被禁播，还剩${Math.ceil((until - now()) / 60_000)}分钟`)
}

function hasPaidMembership(uid: number): boolean {
  return membershipDaysLeft(linkedPartnerOf('kvt', uid)) > 0
}

/** Returns the extra data that the app stores with a room; throws if it's invalid. */
function extendOf({ fields }: SignedInRequest): string {
  const extend = fields.line('extend', '')
  // Matching the schema isn't enough: `imInfo` must be there too. What gets stored is the text
  // itself, not the parsed object.
  if (!tryParseWithSchema(roomExtend, tryParseJson(extend))?.imInfo)
    throw new Refusal('直播间信息有误')
  return extend
}

/**
 * The checks of the ban, membership, password, extra data and cover come before the earlier
 * broadcast is ended, so a request that fails one of them leaves that broadcast running.
 */
function startBroadcast(request: SignedInRequest): void {
  const { actor, fields } = request
  ensureMayBroadcast(actor.id)
  // Only 1 and 2 are accepted as restrictions; 7 or a missing value opens the room to everybody.
  // The membership check below relies on the value for everybody being falsy.
  const viewAuthority = ([1, 2] as const).find(one => one === fields.number('viewAuthority', 0)) ?? ROOM_VISIBILITY.everybody
  if (viewAuthority && !hasPaidMembership(actor.id))
    throw new Refusal(viewAuthority === ROOM_VISIBILITY.password ? 'Orvane会员才可使用直播密码创建直播' : 'Orvane会员才可开启部分可见')
  // Copied into the broadcast below, and viewers are checked against that copy. A password created
  // while on air therefore applies from the next broadcast.
  const password = roomPasswords.get(actor.id)?.password ?? ''
  if (viewAuthority === ROOM_VISIBILITY.password && !password)
    throw new Refusal('请先创建直播密码')
  const [extend, bgImg] = [extendOf(request), fields.text('bgImg', '')]
  if (!isUrlShortEnough(bgImg))
    throw new Refusal('封面有误，请重新选择')
  // Ended before the new record is added, so that an anchor doesn't have two broadcasts on air and
  // `currentBroadcastOf` stays unambiguous.
  const earlier = currentBroadcastOf(actor.id)
  if (earlier)
    endBroadcastAndPay(earlier)
  const type = fields.number('type', 0) === ROOM_TYPE.voice ? ROOM_TYPE.voice : ROOM_TYPE.video
  // A missing coordinate stays undefined, because 0 would be a real position.
  const coordinate = (name: string) => fields.has(name) ? fields.number(name) : undefined
  // The room code is new for each broadcast (9 random bytes give 12 characters) and lets
  // `leaveImRoom` tell it from an earlier one. `passed` starts empty, so viewers who entered the
  // password last time must do so again.
  broadcasts.add({
    uid: actor.id,
    liveTitle: fields.line('liveTitle', '').trim() || `${actor.name}正在${type === ROOM_TYPE.voice ? '语音' : ''}直播`,
    bgImg,
    lat: coordinate('lat'),
    lng: coordinate('lng'),
    pname: fields.line('pname', ''),
    cityName: fields.line('cityName', ''),
    adName: fields.line('adName', ''),
    viewAuthority,
    uidList: viewAuthority === ROOM_VISIBILITY.chosen ? fields.ids('uidList') : [],
    type,
    maxSeatCount: SEAT_COUNT[type],
    extend,
    version: fields.number('version', 0),
    roomCode: randomBytes(9).toString('base64url'),
    giveNum: 0,
    password,
    passed: [],
    startTime: now(),
    endTime: 0,
  })
  // Creates the room's state. From now on, the broadcast ends if the anchor's app sends no heartbeats.
  findOrCreateRoomState(actor.id)
  notifyFollowersOfLiveChange(actor.id)
}

function getOwnBroadcast({ actor }: SignedInRequest): Readonly<Broadcast> {
  const broadcast = currentBroadcastOf(actor.id)
  if (!broadcast)
    throw new Refusal('直播已结束')
  return broadcast
}

/** Returns the broadcast that a super user wants to end; throws for all other users. */
function getModeratedBroadcast({ actor, fields }: SignedInRequest): Readonly<Broadcast> {
  // Checked before the lookup, so that other users get the same answer whether or not the room is
  // on air.
  if (!isSuperUser(actor.id))
    throw new Refusal('暂无权限')
  const broadcast = currentBroadcastOf(fields.number('roomId'))
  if (!broadcast)
    throw new Refusal('直播已结束')
  return broadcast
}

const HOUR_MS = 3600_000
const DAY_MS = 24 * HOUR_MS
const BAN_DURATIONS_MS: Record<number, number> = { 1: HOUR_MS, 2: DAY_MS, 3: 3 * DAY_MS, 4: 30 * DAY_MS }

export function liveRoomRoutes(route: Routes) {
  route.get('/imRoomInfo/list', listRooms)
  route.get('/userAnchorRelation/getUserAnchorList', ({ actor }): { content: FollowedAnchor[] } => ({
    content: followingOf(actor.id).filter(({ followUid }) => !!currentBroadcastOf(followUid) && canSeeRoomInfo(actor.id, currentBroadcastOf(followUid)!)).map(({ followUid }) => ({ followUid, name: nameOf(followUid) })),
  }))
  // Doesn't throw when nobody is broadcasting: `flag` is then false, and type and visibility take
  // their defaults.
  route.get('/imRoomInfo/getImRoomIng', ({ actor, fields }): RoomEntryCheck => {
    const broadcast = currentBroadcastOf(fields.number('roomId'))
    const { type = ROOM_TYPE.video, viewAuthority = ROOM_VISIBILITY.everybody } = broadcast ?? {}
    return { flag: !!broadcast, isSuperUser: isSuperUser(actor.id), type, viewAuthority, isPassed: !!broadcast && canEnterWithoutPassword(actor.id, broadcast) }
  })
  route.get('/imRoomInfo/getUserImRoomInfo', (request): ImRoomInfo => toImRoomInfo(ensureBroadcastVisible(request.actor.id, request.fields.number('roomId')), request))
  route.post('/imRoomInfo/add', startBroadcast)
  route.post('/imRoomInfo/updateExtend', (request): void => void broadcasts.change(getOwnBroadcast(request).id, { extend: extendOf(request) }))
  route.get('/imRoomInfo/getRoomGiftTotal', (request): Infer<typeof roomGiftTotal> => ({ giftTotal: broadcastViewersOf(getOwnBroadcast(request).id).reduce((sum, { diamonds }) => sum + diamonds, 0) }))
  route.post('/imRoomInfo/leaveImRoom', ({ actor, fields }): AnchorEndData => {
    const broadcast = currentBroadcastOf(actor.id)
    // A late request to end an earlier broadcast must not end the current one.
    if (broadcast && (!fields.has('roomCode') || fields.text('roomCode') === broadcast.roomCode))
      endBroadcastAndPay(broadcast)
    // Read after the ending, so that it covers a broadcast that was just ended. The app gets a
    // summary even if nothing was ended here.
    return summarizeLastBroadcast(actor.id)
  })

  route.post('/imRoomInfo/createImRoomCOde', ({ actor }): string => {
    // Kept as text because of leading zeros: 42 becomes 000042.
    const password = String(randomInt(1e6)).padStart(6, '0')
    if (roomPasswords.get(actor.id))
      roomPasswords.change(actor.id, { password })
    else
      roomPasswords.add({ id: actor.id, password })
    return password
  })
  // The running broadcast's copy comes first, since that is the one viewers have to enter. An
  // empty copy falls through to the stored password.
  route.post('/imRoomInfo/getImRoomCOde', ({ actor }): string => currentBroadcastOf(actor.id)?.password || roomPasswords.get(actor.id)?.password || '')
  route.get('/imRoomInfo/verifyImRoomCOde', ({ actor, fields }) => {
    const { id, password, passed } = ensureBroadcastVisible(actor.id, fields.number('roomId'))
    // The key contains broadcast and viewer, such as `live 7 42`, so one viewer's wrong attempts
    // don't lock out others. It throws on a wrong password, so the next line is reached only with
    // the right one.
    ensureRightAndNotLocked(`live ${id} ${actor.id}`, fields.text('imRoomPwd') === password, '直播密码错误')
    broadcasts.change(id, { passed: [...new Set([...passed, actor.id])] })
  })

  route.post('/imRoomInfo/superUserCloseRoom', (request) => {
    endBroadcastAndPay(getModeratedBroadcast(request))
  })
  route.post('/imRoomInfo/stopLiveBroadcast', (request) => {
    const broadcast = getModeratedBroadcast(request)
    const { uid } = broadcast
    const banMs = BAN_DURATIONS_MS[request.fields.number('stopType')]
    // A `stopType` outside the table gives no duration and so bans for ever; type 3 gives 3 × 24
    // hours from now.
    const until = banMs ? now() + banMs : FOR_EVER
    if (broadcastingBans.get(uid))
      broadcastingBans.change(uid, { until })
    else
      broadcastingBans.add({ id: uid, until })
    // The ban alone wouldn't stop the running broadcast, because `startBroadcast` is where bans
    // are checked.
    endBroadcastAndPay(broadcast)
  })
}
