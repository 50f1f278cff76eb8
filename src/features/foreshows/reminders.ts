import type { CalendarEvent } from '@/platform/calendar'
import type { ImRoomForeshow } from '@/wire/liveHall'
import { turns } from '@/common/flow/turns'
import { sameId } from '@/common/ids'
import { occurrences } from '@/common/time/occurrences'
import { serverNow } from '@/common/time/serverTime'
import { readMoment } from '@/common/time/time'
import { confirm, toast } from '@/frame/overlays'
import { addCalendarEvents, deleteCalendarEvents } from '@/platform/calendar'
import { grantOf, request } from '@/platform/permissions'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface Stored {
    /** The entries of a user's calendar that stand for announced broadcasts, by the announcement's id */
    [reminders: `${number}_reminders`]: Record<string, Reminder>
  }
}

/** What stands in the calendar for one announcement, and what it said then */
interface Reminder {
  userId: number
  said: string
  events: string[]
  /** Later it concerns nobody. */
  until: number
}

export type Announced = Pick<ImRoomForeshow, 'id' | 'userId' | 'openRoomTime' | 'repeatTime' | 'expirationTime' | 'foreshowContent'>

const TITLE = '开播提醒'

const key = () => `${useUser().user?.id ?? 0}_reminders` as const
const all = () => getItem(key()) ?? {}

function keep(id: number, reminder?: Reminder): void {
  const { [id]: _, ...others } = all()
  setItem(key(), reminder ? { ...others, [id]: reminder } : others)
}

const saidBy = ({ openRoomTime, repeatTime, expirationTime }: Announced) => [openRoomTime, repeatTime, expirationTime].join()
const isOwn = ({ userId }: Pick<Announced, 'userId'>) => sameId(userId, useUser().user?.id)

/** The permission is asked for after a word of why; without it there is nothing to write into. */
export async function mayRemind(): Promise<boolean> {
  if (await grantOf('calendar') === 'granted')
    return true
  if (!await confirm('需要日历权限以同步日程', { title: '权限提示' }))
    return false
  return await request('calendar') === 'granted'
}

async function erase(id: number): Promise<void> {
  const known = all()[id]
  if (!known)
    return
  await deleteCalendarEvents(known.events)
  keep(id)
}

async function write(foreshow: Announced): Promise<void> {
  const { id, userId, openRoomTime, expirationTime, foreshowContent } = foreshow
  const found = occurrences(foreshow)
  // An anchor comes at least once; others needn't wait for days that never come.
  const coming = (!found.length && isOwn(foreshow) ? [readMoment(openRoomTime)] : found).filter(time => time > serverNow())
  await erase(id)
  if (!coming.length)
    return
  const description = foreshowContent || (isOwn(foreshow) ? '' : TITLE)
  const events = await addCalendarEvents(coming.map((start): CalendarEvent => ({ title: TITLE, description, start, end: start })))
  keep(id, { userId, said: saidBy(foreshow), events, until: readMoment(expirationTime) })
}

/** A page and the start of the app may look after the same entries. */
const inTurn = turns()

/** Takes the entries of an announcement out of the calendar. */
export const forgetReminder = (id: number): Promise<void> => inTurn(() => erase(id))

/** Writes each coming broadcast into the calendar, with a reminder a quarter of an hour before it, in place of what stood there for it. */
export const remind = (foreshow: Announced): Promise<void> => inTurn(() => write(foreshow))

/** Adds the reminders of an announcement. Returns whether that worked; if not, the user is told. */
export async function addReminders(foreshow: Announced): Promise<boolean> {
  try {
    await remind(foreshow)
    return true
  }
  catch (error) {
    console.error('calendar', error)
    toast('添加失败')
    return false
  }
}

/** An anchor's announcements as they are now: what was moved moves in the calendar, what was cancelled or isn't waited for any more goes. */
export const followChanges = (userId: number, foreshows: ImRoomForeshow[]): Promise<void> => inTurn(async () => {
  for (const [id, known] of Object.entries(all())) {
    if (known.userId !== userId)
      continue
    const now = foreshows.find(one => String(one.id) === id)
    if (now && (isOwn(now) || now.isForeshow === 0)) {
      if (saidBy(now) !== known.said)
        await write(now)
    }
    else if (known.until > serverNow()) {
      await erase(Number(id))
    }
    else {
      keep(Number(id))
    }
  }
})

/** Whose announcements stand in the calendar */
export const remindedOf = (): number[] => [...new Set(Object.values(all()).map(({ userId }) => userId))]
