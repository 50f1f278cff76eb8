import type { Routes, SignedInRequest } from '../../kernel'
import type { Foreshow } from '../../world/foreshows'
import type { Infer } from '@/common/schema'
import type { foreshowPage, ImRoomForeshow } from '@/wire/liveHall'
import { formatChinaTime, startOfChinaDay } from '@/common/time/china'
import { nextOccurrence } from '@/common/time/occurrences'
import { DAY_MS, parseTime } from '@/common/time/time'
import { MAX_FORESHOW_LENGTH, MAX_FORESHOWS } from '@/wire/liveHall'
import { now } from '../../clock'
import { Refusal } from '../../refusal'
import { foreshows, foreshowsOf, reservations, reservationsFor } from '../../world/foreshows'
import { hasBlockBetween, nameOf } from '../../world/people'

const isOver = (one: Readonly<Foreshow>) => nextOccurrence(one, now()) === undefined
/** Whether the announcement can be deleted. The anchor may change it until the end of its last day. */
const hasExpired = (one: Readonly<Foreshow>) => isOver(one) && startOfChinaDay(parseTime(one.expirationTime)) + DAY_MS <= now()

function toRoomForeshow(foreshow: Readonly<Foreshow>, viewer: number): ImRoomForeshow {
  const waiting = reservationsFor(foreshow.id)
  return { ...foreshow, userName: nameOf(foreshow.userId), foreshowUserCount: waiting.length, isForeshow: waiting.some(({ uid }) => uid === viewer) ? 0 : 1 }
}

/** The app handles only years with four digits. */
const MAX_TIME = Date.UTC(9999, 0)

/** Reads a time in the app's format or any other common one; throws when it's invalid. */
function getTime({ fields }: SignedInRequest, name: string): number {
  const time = parseTime(fields.text(name))
  if (!(time >= 0 && time < MAX_TIME))
    throw new Refusal(`参数有误：${name}`, 400)
  return time
}

function daysOf({ fields }: SignedInRequest): string {
  const days = fields.text('repeatTime', '0').split(',').filter(day => /^[1-7]$/.test(day))
  return [...new Set(days)].join(',') || '0'
}

export function foreshowRoutes(route: Routes) {
  const getOwnForeshow = ({ actor, fields }: SignedInRequest) => {
    const known = foreshows.get(fields.number('id'))
    return known?.userId === actor.id ? known : undefined
  }

  const visibleForeshows = ({ actor, fields }: SignedInRequest): Readonly<Foreshow>[] => {
    const anchor = fields.number('userId')
    return hasBlockBetween(actor.id, anchor) ? [] : foreshowsOf(anchor)
  }

  route.get('/imRoomForeshow/list', (request): Infer<typeof foreshowPage> =>
    ({ content: visibleForeshows(request).filter(one => one.userId === request.actor.id ? !hasExpired(one) : !isOver(one)).map(one => toRoomForeshow(one, request.actor.id)) }))
  route.get('/imRoomForeshow/getRecentlyForeshow', (request): ImRoomForeshow | undefined => {
    const [next] = visibleForeshows(request)
      .map(one => ({ one, at: nextOccurrence(one, now()) ?? Infinity }))
      .filter(({ at }) => at < Infinity)
      .sort((one, other) => one.at - other.at)
    return next && toRoomForeshow(next.one, request.actor.id)
  })

  route.once.post('/imRoomForeshow/addOrUpdateForeshow', (request) => {
    const { actor, fields } = request
    const [start, end] = [getTime(request, 'openRoomTime'), getTime(request, 'expirationTime')]
    if (end < start)
      throw new Refusal('到期时间不能早于开播时间')
    const given = {
      openRoomTime: formatChinaTime(start),
      expirationTime: formatChinaTime(end),
      repeatTime: daysOf(request),
      foreshowContent: fields.line('foreshowContent', '').slice(0, MAX_FORESHOW_LENGTH),
    }
    if (fields.number('id', 0)) {
      const known = getOwnForeshow(request)
      if (!known)
        throw new Refusal('预告不存在')
      foreshows.change(known.id, given)
      return
    }
    if (start <= now())
      throw new Refusal('开播时间已过')
    if (foreshowsOf(actor.id).filter(one => !hasExpired(one)).length >= MAX_FORESHOWS)
      throw new Refusal(`最多创建${MAX_FORESHOWS}个预告`)
    request.created = foreshows.add({ userId: actor.id, ...given }).id
  }, foreshows)
  route.post('/imRoomForeshow/delForeshow', (request) => {
    const known = getOwnForeshow(request)
    if (!known)
      return
    reservationsFor(known.id).forEach(({ id }) => reservations.remove(id))
    foreshows.remove(known.id)
  })
  route.post('/imUserForeshow/userForeshow', ({ actor, fields }) => {
    const known = foreshows.get(fields.number('id'))
    if (!known || isOver(known) || hasBlockBetween(actor.id, known.userId))
      throw new Refusal('预告已取消')
    const waits = reservationsFor(known.id).find(({ uid }) => uid === actor.id)
    if (waits)
      reservations.remove(waits.id)
    else
      reservations.add({ foreshow: known.id, uid: actor.id })
  })
}
