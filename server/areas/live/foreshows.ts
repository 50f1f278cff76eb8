/*
 * Lets anchors announce live shows, and lets users list and reserve them. Whether a show still has
 * a start ahead is worked out from its times and repeat days at each request, not stored. That
 * decides what viewers see, while anchors keep an entry in their own list until its last day is
 * over. Reservations are separate records that point to a show, so they are counted for each reply
 * and deleted along with it.
 */
import type { Routes, SignedInRequest } from '../../kernel'
import type { Foreshow } from '../../world/foreshows'
import type { Infer } from '@/common/schema'
import type { foreshowPage, ImRoomForeshow } from '@/wire/liveHall'
import { findNextBroadcastStart } from '@/common/time/broadcastStarts'
import { formatChinaTime, startOfChinaDay } from '@/common/time/china'
import { DAY_MS, parseTimeOrNow } from '@/common/time/time'
import { MAX_FORESHOW_LENGTH, MAX_FORESHOWS } from '@/wire/liveHall'
import { now } from '../../clock'
import { Refusal } from '../../refusal'
import { foreshows, foreshowsOf, reservations, reservationsFor } from '../../world/foreshows'
import { hasBlockBetween, nameOf } from '../../world/people'

/**
 * Looks at the next start, not at the expiry time: once the last start has passed, the show is
 * over for viewers even if it expires later.
 */
const hasNoMoreShows = (one: Readonly<Foreshow>) => findNextBroadcastStart(one, now()) === undefined
/**
 * Whether an announced live show no longer counts towards its anchor's limit and isn't listed for the anchor any more:
 * from the end of its last day.
 */
const hasExpired = (one: Readonly<Foreshow>) => hasNoMoreShows(one) && startOfChinaDay(parseTimeOrNow(one.expirationTime)) + DAY_MS <= now()

function toRoomForeshow(foreshow: Readonly<Foreshow>, viewer: number): ImRoomForeshow {
  const waiting = reservationsFor(foreshow.id)
  // `isForeshow` is inverted: 0 means that the viewer already has a reservation, 1 that there is
  // none yet.
  return { ...foreshow, userName: nameOf(foreshow.userId), foreshowUserCount: waiting.length, isForeshow: waiting.some(({ uid }) => uid === viewer) ? 0 : 1 }
}

/** The app can display only years with four digits. */
const MAX_TIME = Date.UTC(9999, 0)

/** Reads a field with a time, in the app's format or any other common one; throws when it's invalid. */
function getTime({ fields }: SignedInRequest, name: string): number {
  const text = fields.text(name)
  const time = parseTimeOrNow(text)
  // Written as a negated range so that NaN, which fails both comparisons, is refused too. The
  // upper limit itself is excluded.
  if (!text || !(time >= 0 && time < MAX_TIME))
    throw new Refusal(`参数有误：${name}`, 400)
  return time
}

function daysOf({ fields }: SignedInRequest): string {
  // Keeps single digits from 1 to 7 and drops repeats in the order sent: '3,1,3,9' becomes '3,1'.
  // If nothing valid remains, the result is '0', the same as for a missing field.
  const days = fields.text('repeatTime', '0').split(',').filter(day => /^[1-7]$/.test(day))
  return [...new Set(days)].join(',') || '0'
}

export function foreshowRoutes(route: Routes) {
  // Gives undefined both for an unknown id and for someone else's show. Callers decide what that
  // means: an update is refused, a deletion does nothing.
  const getOwnForeshow = ({ actor, fields }: SignedInRequest) => {
    const foreshow = foreshows.get(fields.number('id'))
    return foreshow?.userId === actor.id ? foreshow : undefined
  }

  const visibleForeshows = ({ actor, fields }: SignedInRequest): Readonly<Foreshow>[] => {
    const anchor = fields.number('userId')
    return hasBlockBetween(actor.id, anchor) ? [] : foreshowsOf(anchor)
  }

  // A show whose last start was this morning and which expires today stays in the anchor's own
  // list until midnight in China, but is already gone for others.
  route.get('/imRoomForeshow/list', (request): Infer<typeof foreshowPage> =>
    ({ content: visibleForeshows(request).filter(one => one.userId === request.actor.id ? !hasExpired(one) : !hasNoMoreShows(one)).map(one => toRoomForeshow(one, request.actor.id)) }))
  route.get('/imRoomForeshow/getRecentlyForeshow', (request): ImRoomForeshow | undefined => {
    // Infinity marks shows without another start, which are dropped before sorting. If none is
    // left, the reply is undefined.
    const [next] = visibleForeshows(request)
      .map(one => ({ one, at: findNextBroadcastStart(one, now()) ?? Infinity }))
      .filter(({ at }) => at < Infinity)
      .sort((one, other) => one.at - other.at)
    return next && toRoomForeshow(next.one, request.actor.id)
  })

  route.once.post('/imRoomForeshow/addOrUpdateForeshow', (request) => {
    const { actor, fields } = request
    const [start, end] = [getTime(request, 'openRoomTime'), getTime(request, 'expirationTime')]
    if (end < start)
      throw new Refusal('到期时间不能早于开播时间')
    // The times are formatted again from their parsed values, so they are stored in one format
    // whatever the app sent. Content that is too long is cut, not refused.
    const changes = {
      openRoomTime: formatChinaTime(start),
      expirationTime: formatChinaTime(end),
      repeatTime: daysOf(request),
      foreshowContent: fields.line('foreshowContent', '').slice(0, MAX_FORESHOW_LENGTH),
    }
    // A missing id or 0 means a new show. Updates return before the checks below, so a show that
    // has already started can still be edited and the limit doesn't block changes.
    if (fields.number('id', 0)) {
      const foreshow = getOwnForeshow(request)
      if (!foreshow)
        throw new Refusal('预告不存在')
      foreshows.change(foreshow.id, changes)
      return
    }
    if (start <= now())
      throw new Refusal('开播时间已过')
    // Expired shows don't count, so an anchor at the limit can add one again when the last day of
    // another has passed.
    if (foreshowsOf(actor.id).filter(one => !hasExpired(one)).length >= MAX_FORESHOWS)
      throw new Refusal(`最多创建${MAX_FORESHOWS}个预告`)
    request.created = foreshows.add({ userId: actor.id, ...changes }).id
  }, foreshows)
  route.post('/imRoomForeshow/delForeshow', (request) => {
    const foreshow = getOwnForeshow(request)
    if (!foreshow)
      return
    // Reservations refer to the show by id, so they are removed with it; otherwise they would
    // point to nothing.
    reservationsFor(foreshow.id).forEach(({ id }) => reservations.remove(id))
    foreshows.remove(foreshow.id)
  })
  route.post('/imUserForeshow/userForeshow', ({ actor, fields }) => {
    const foreshow = foreshows.get(fields.number('id'))
    // A deleted show, a finished one and a block all get the same message, so the user isn't told
    // about the block.
    if (!foreshow || hasNoMoreShows(foreshow) || hasBlockBetween(actor.id, foreshow.userId))
      throw new Refusal('预告已取消')
    // The request is a toggle: a second call cancels the reservation that the first one made.
    const reservation = reservationsFor(foreshow.id).find(({ uid }) => uid === actor.id)
    if (reservation)
      reservations.remove(reservation.id)
    else
      reservations.add({ foreshow: foreshow.id, uid: actor.id })
  })
}
