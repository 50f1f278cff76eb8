import type { Call, Routes } from '../../kernel'
import type { Foreshow } from '../../world/foreshows'
import type { Read } from '@/common/read'
import type { foreshowPage, ImRoomForeshow } from '@/wire/liveHall'
import { chinaMidnight, chinaTime } from '@/common/time/china'
import { nextOccurrence } from '@/common/time/occurrences'
import { DAY_MS, readMoment } from '@/common/time/time'
import { FORESHOW_WORDS, MOST_FORESHOWS } from '@/wire/liveHall'
import { now } from '../../clock'
import { Refusal } from '../../refusal'
import { foreshows, foreshowsOf, reservations, reservationsFor } from '../../world/foreshows'
import { areApart, nameOf } from '../../world/people'

const isOver = (one: Readonly<Foreshow>) => nextOccurrence(one, now()) === undefined
/** The anchor may still change it on the day when it expires. */
const hasExpired = (one: Readonly<Foreshow>) => isOver(one) && chinaMidnight(readMoment(one.expirationTime)) + DAY_MS <= now()

function shown(foreshow: Readonly<Foreshow>, viewer: number): ImRoomForeshow {
  const waiting = reservationsFor(foreshow.id)
  return { ...foreshow, userName: nameOf(foreshow.userId), foreshowUserCount: waiting.length, isForeshow: waiting.some(({ uid }) => uid === viewer) ? 0 : 1 }
}

/** The end of the years of four digits */
const LATEST = Date.UTC(9999, 0)

/** A time as the app writes it, or any other that can be read */
function moment({ fields }: Call, name: string): number {
  const time = readMoment(fields.text(name))
  if (!(time >= 0 && time < LATEST))
    throw new Refusal(`参数有误：${name}`, 400)
  return time
}

function daysOf({ fields }: Call): string {
  const days = fields.text('repeatTime', '0').split(',').filter(day => /^[1-7]$/.test(day))
  return [...new Set(days)].join(',') || '0'
}

export function foreshow(route: Routes) {
  const own = ({ actor, fields }: Call) => {
    const known = foreshows.get(fields.number('id'))
    return known?.userId === actor.id ? known : undefined
  }

  const announcedTo = ({ actor, fields }: Call): Readonly<Foreshow>[] => {
    const anchor = fields.number('userId')
    return areApart(actor.id, anchor) ? [] : foreshowsOf(anchor)
  }

  route.get('/imRoomForeshow/list', (call): Read<typeof foreshowPage> =>
    ({ content: announcedTo(call).filter(one => one.userId === call.actor.id ? !hasExpired(one) : !isOver(one)).map(one => shown(one, call.actor.id)) }))
  route.get('/imRoomForeshow/getRecentlyForeshow', (call): ImRoomForeshow | undefined => {
    const [next] = announcedTo(call)
      .map(one => ({ one, at: nextOccurrence(one, now()) ?? Infinity }))
      .filter(({ at }) => at < Infinity)
      .sort((one, other) => one.at - other.at)
    return next && shown(next.one, call.actor.id)
  })

  route.once.post('/imRoomForeshow/addOrUpdateForeshow', (call) => {
    const { actor, fields } = call
    const [start, end] = [moment(call, 'openRoomTime'), moment(call, 'expirationTime')]
    if (end < start)
      throw new Refusal('到期时间不能早于开播时间')
    const given = {
      openRoomTime: chinaTime(start),
      expirationTime: chinaTime(end),
      repeatTime: daysOf(call),
      foreshowContent: fields.line('foreshowContent', '').slice(0, FORESHOW_WORDS),
    }
    if (fields.number('id', 0)) {
      const known = own(call)
      if (!known)
        throw new Refusal('预告不存在')
      foreshows.change(known.id, given)
      return
    }
    if (start <= now())
      throw new Refusal('开播时间已过')
    if (foreshowsOf(actor.id).filter(one => !hasExpired(one)).length >= MOST_FORESHOWS)
      throw new Refusal(`最多创建${MOST_FORESHOWS}个预告`)
    call.created = foreshows.add({ userId: actor.id, ...given }).id
  }, foreshows)
  route.post('/imRoomForeshow/delForeshow', (call) => {
    const known = own(call)
    if (!known)
      return
    reservationsFor(known.id).forEach(({ id }) => reservations.remove(id))
    foreshows.remove(known.id)
  })
  route.post('/imUserForeshow/userForeshow', ({ actor, fields }) => {
    const known = foreshows.get(fields.number('id'))
    if (!known || isOver(known) || areApart(actor.id, known.userId))
      throw new Refusal('预告已取消')
    const waits = reservationsFor(known.id).find(({ uid }) => uid === actor.id)
    if (waits)
      reservations.remove(waits.id)
    else
      reservations.add({ foreshow: known.id, uid: actor.id })
  })
}
