import type { Call, Routes } from '../../kernel'
import type { Broadcast } from '../../world/live'
import type { Read } from '@/common/read'
import type { AnchorEndData, ImRoomInfo, RoomEntryCheck, roomGiftTotal, roomPage } from '@/wire/live'
import { randomBytes, randomInt } from 'node:crypto'
import { readJson } from '@/common/json'
import { read } from '@/common/read'
import { CATEGORY, ROOM, roomExtend, SEATS, VIEWERS } from '@/wire/live'
import { now } from '../../clock'
import { isAddress } from '../../fields'
import { avatarOf, originOf } from '../../files/addresses'
import { isFor, isSuperUser, knowsPassword, openTo } from '../../live/entrance'
import { houseOf } from '../../live/house'
import { endRoom, figuresOfEnd, tellFollowers } from '../../live/presence'
import { Refusal } from '../../refusal'
import { judge } from '../../signIn/attempts'
import { broadcasts, broadcastsOnAir, offAir, roomOf, roomPasswords, visitsOf } from '../../world/live'
import { boundPartner, memberDays } from '../../world/partners'
import { nameOf } from '../../world/people'

function shown(broadcast: Readonly<Broadcast>, call: Call): ImRoomInfo {
  const { uid, liveTitle, bgImg, lat, lng, pname, cityName, adName, viewAuthority, type, maxSeatCount, version, giveNum } = broadcast
  // What leads into the room is for those who may enter.
  const { extend, roomCode } = knowsPassword(call.actor.id, broadcast) ? broadcast : { extend: '', roomCode: '' }
  const avatar = avatarOf(call, uid)
  return {
    uid,
    name: nameOf(uid),
    liveTitle,
    avatar,
    // The first world's files don't know where it stands.
    bgImg: bgImg.startsWith('/') ? originOf(call) + bgImg : bgImg || avatar,
    lat,
    lng,
    pname,
    cityName,
    adName,
    viewAuthority,
    // Whom an anchor has chosen nobody else has to know.
    uidList: uid === call.actor.id ? broadcast.uidList : [],
    type,
    maxSeatCount,
    extend,
    version,
    roomCode,
    giveNum,
    userSeeTotal: visitsOf(broadcast.id).length,
  }
}

const isOfCategory = ({ type, viewAuthority, pname, cityName }: Readonly<Broadcast>, { fields }: Call): boolean => {
  switch (fields.number('type', CATEGORY.all)) {
    case CATEGORY.daily:
      return type === ROOM.video && viewAuthority !== VIEWERS.password
    case CATEGORY.voice:
      return type === ROOM.voice && viewAuthority !== VIEWERS.password
    case CATEGORY.password:
      return viewAuthority === VIEWERS.password
    case CATEGORY.city:
      return !!cityName && cityName === fields.text('cityName', '') && (!pname || pname === fields.text('pname', pname))
    default:
      return true
  }
}

function listed(call: Call): Read<typeof roomPage> {
  const { actor, fields } = call
  const title = fields.text('liveTitle', '').trim().toLowerCase()
  const found = broadcastsOnAir()
    .filter(broadcast => broadcast.uid !== actor.id && isFor(actor.id, broadcast) && isOfCategory(broadcast, call))
    .filter(({ liveTitle, uid }) => [liveTitle, nameOf(uid)].some(text => text.toLowerCase().includes(title)))
    .sort((one, other) => other.startTime - one.startTime || other.id - one.id)
  const [page, size] = [Math.max(1, fields.number('currentPage', 1)), Math.min(200, Math.max(1, fields.number('size', 10)))]
  return { totalElements: found.length, content: found.slice((page - 1) * size, page * size).map(broadcast => shown(broadcast, call)) }
}

const FOR_EVER = -1

function mustBeAllowed(uid: number): void {
  const until = offAir.get(uid)?.until
  if (until === FOR_EVER)
    throw new Refusal('您已被永久禁播')
  if (until && until > now())
    throw new Refusal(`您已被禁播，还剩${Math.ceil((until - now()) / 60_000)}分钟`)
}

function isMember(uid: number): boolean {
  return memberDays(boundPartner('kvt', uid)) > 0
}

/** What the app keeps beside the room's own fields. Everybody gets it with the list. */
function extendOf({ fields }: Call): string {
  const extend = fields.line('extend', '')
  if (!read(roomExtend, readJson(extend))?.imInfo)
    throw new Refusal('直播间信息有误')
  return extend
}

function begin(call: Call): void {
  const { actor, fields } = call
  mustBeAllowed(actor.id)
  const viewAuthority = ([1, 2] as const).find(one => one === fields.number('viewAuthority', 0)) ?? VIEWERS.everybody
  if (viewAuthority && !isMember(actor.id))
    throw new Refusal(viewAuthority === VIEWERS.password ? 'Orvane会员才可使用直播密码创建直播' : 'Orvane会员才可开启部分可见')
  const password = roomPasswords.get(actor.id)?.password ?? ''
  if (viewAuthority === VIEWERS.password && !password)
    throw new Refusal('请先创建直播密码')
  const [extend, bgImg] = [extendOf(call), fields.text('bgImg', '')]
  if (!isAddress(bgImg))
    throw new Refusal('封面有误，请重新选择')
  const earlier = roomOf(actor.id)
  if (earlier)
    endRoom(earlier)
  const type = fields.number('type', 0) === ROOM.voice ? ROOM.voice : ROOM.video
  const place = (name: string) => fields.has(name) ? fields.number(name) : undefined
  broadcasts.add({
    uid: actor.id,
    liveTitle: fields.line('liveTitle', '').trim() || `${actor.name}正在${type === ROOM.voice ? '语音' : ''}直播`,
    bgImg,
    lat: place('lat'),
    lng: place('lng'),
    pname: fields.line('pname', ''),
    cityName: fields.line('cityName', ''),
    adName: fields.line('adName', ''),
    viewAuthority,
    uidList: viewAuthority === VIEWERS.chosen ? fields.ids('uidList') : [],
    type,
    maxSeatCount: SEATS[type],
    extend,
    version: fields.number('version', 0),
    roomCode: randomBytes(9).toString('base64url'),
    giveNum: 0,
    password,
    passed: [],
    startTime: now(),
    endTime: 0,
  })
  // From now on the anchor is there, and has to be heard.
  houseOf(actor.id)
  tellFollowers(actor.id)
}

function own({ actor }: Call): Readonly<Broadcast> {
  const broadcast = roomOf(actor.id)
  if (!broadcast)
    throw new Refusal('直播已结束')
  return broadcast
}

/** Of the room that a super user names */
function watched({ actor, fields }: Call): Readonly<Broadcast> {
  if (!isSuperUser(actor.id))
    throw new Refusal('暂无权限')
  const broadcast = roomOf(fields.number('roomId'))
  if (!broadcast)
    throw new Refusal('直播已结束')
  return broadcast
}

const HOUR = 3600_000
const DAY = 24 * HOUR
const BANS: Record<number, number> = { 1: HOUR, 2: DAY, 3: 3 * DAY, 4: 30 * DAY }

export function rooms(route: Routes) {
  route.get('/imRoomInfo/list', listed)
  route.get('/imRoomInfo/getImRoomIng', ({ actor, fields }): RoomEntryCheck => {
    const broadcast = roomOf(fields.number('roomId'))
    const { type = ROOM.video, viewAuthority = VIEWERS.everybody } = broadcast ?? {}
    return { flag: !!broadcast, isSuperUser: isSuperUser(actor.id), type, viewAuthority, isPassed: !!broadcast && knowsPassword(actor.id, broadcast) }
  })
  route.get('/imRoomInfo/getUserImRoomInfo', (call): ImRoomInfo => shown(openTo(call.actor.id, call.fields.number('roomId')), call))
  route.post('/imRoomInfo/add', begin)
  route.post('/imRoomInfo/updateExtend', (call): void => void broadcasts.change(own(call).id, { extend: extendOf(call) }))
  route.get('/imRoomInfo/getRoomGiftTotal', (call): Read<typeof roomGiftTotal> => ({ giftTotal: visitsOf(own(call).id).reduce((sum, { diamonds }) => sum + diamonds, 0) }))
  route.post('/imRoomInfo/leaveImRoom', ({ actor, fields }): AnchorEndData => {
    const broadcast = roomOf(actor.id)
    // A word that comes late ends no later broadcast.
    if (broadcast && (!fields.has('roomCode') || fields.text('roomCode') === broadcast.roomCode))
      endRoom(broadcast)
    return figuresOfEnd(actor.id)
  })

  route.post('/imRoomInfo/createImRoomCOde', ({ actor }): string => {
    const password = String(randomInt(1e6)).padStart(6, '0')
    if (roomPasswords.get(actor.id))
      roomPasswords.change(actor.id, { password })
    else
      roomPasswords.add({ id: actor.id, password })
    return password
  })
  route.post('/imRoomInfo/getImRoomCOde', ({ actor }): string => roomOf(actor.id)?.password || roomPasswords.get(actor.id)?.password || '')
  route.get('/imRoomInfo/verifyImRoomCOde', ({ actor, fields }) => {
    const { id, password, passed } = openTo(actor.id, fields.number('roomId'))
    judge(`live ${id} ${actor.id}`, fields.text('imRoomPwd') === password, '直播密码错误')
    broadcasts.change(id, { passed: [...new Set([...passed, actor.id])] })
  })

  route.post('/imRoomInfo/superUserCloseRoom', (call) => {
    endRoom(watched(call))
  })
  route.post('/imRoomInfo/stopLiveBroadcast', (call) => {
    const broadcast = watched(call)
    const { uid } = broadcast
    const length = BANS[call.fields.number('stopType')]
    const until = length ? now() + length : FOR_EVER
    if (offAir.get(uid))
      offAir.change(uid, { until })
    else
      offAir.add({ id: uid, until })
    endRoom(broadcast)
  })
}
