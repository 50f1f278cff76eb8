import type { CalendarEvent } from '@/platform/calendar'
import type { ImRoomForeshow } from '@/wire/liveHall'
import { createQueue } from '@/common/flow/createQueue'
import { sameId } from '@/common/ids'
import { calculateOccurrences } from '@/common/time/occurrences'
import { serverNow } from '@/common/time/serverTime'
import { parseTime } from '@/common/time/time'
import { confirm, toast } from '@/frame/overlays'
import { addCalendarEvents, deleteCalendarEvents } from '@/platform/calendar'
import { getPermissionState, requestPermission } from '@/platform/permissions'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface StoredValues {
    /** The user's calendar entries for announced broadcasts, by the announcement's id */
    [reminders: `${number}_reminders`]: Record<string, Reminder>
  }
}

/** The calendar entries of one announcement, and its dates (`said`) when they were written */
interface Reminder {
  userId: number
  said: string
  events: string[]
  /** The announcement's last day */
  until: number
}

export type AnnouncedBroadcast = Pick<ImRoomForeshow, 'id' | 'userId' | 'openRoomTime' | 'repeatTime' | 'expirationTime' | 'foreshowContent'>

const TITLE = '开播提醒'

const key = () => `${useUser().user?.id ?? 0}_reminders` as const
const all = () => getItem(key()) ?? {}

function saveReminder(id: number, reminder?: Reminder): void {
  const { [id]: _, ...others } = all()
  setItem(key(), reminder ? { ...others, [id]: reminder } : others)
}

const datesOf = ({ openRoomTime, repeatTime, expirationTime }: AnnouncedBroadcast) => [openRoomTime, repeatTime, expirationTime].join()
const isOwn = ({ userId }: Pick<AnnouncedBroadcast, 'userId'>) => sameId(userId, useUser().user?.id)

/** Explains why the app needs the calendar, then requests the permission. Returns whether it's granted. */
export async function ensureCalendarPermission(): Promise<boolean> {
  if (await getPermissionState('calendar') === 'granted')
    return true
  if (!await confirm('需要日历权限以同步日程', { title: '权限提示' }))
    return false
  return await requestPermission('calendar') === 'granted'
}

async function deleteEntries(id: number): Promise<void> {
  const existing = all()[id]
  if (!existing)
    return
  await deleteCalendarEvents(existing.events)
  saveReminder(id)
}

async function writeEntries(foreshow: AnnouncedBroadcast): Promise<void> {
  const { id, userId, openRoomTime, expirationTime, foreshowContent } = foreshow
  const found = calculateOccurrences(foreshow)
  // The anchor gets at least the first date, even if the repetition yields no day; viewers don't.
  const coming = (!found.length && isOwn(foreshow) ? [parseTime(openRoomTime)] : found).filter(time => time > serverNow())
  await deleteEntries(id)
  if (!coming.length)
    return
  const description = foreshowContent || (isOwn(foreshow) ? '' : TITLE)
  const events = await addCalendarEvents(coming.map((start): CalendarEvent => ({ title: TITLE, description, start, end: start })))
  saveReminder(id, { userId, said: datesOf(foreshow), events, until: parseTime(expirationTime) })
}

/** Queues changes of the calendar, because a page and the app's start may change the same entries. */
const enqueue = createQueue()

/** Deletes the calendar entries of an announcement. */
export const removeReminders = (id: number): Promise<void> => enqueue(() => deleteEntries(id))

/**
 * Writes each future broadcast of an announcement to the calendar, with a reminder 15 minutes before, and replaces
 * older entries.
 */
export const writeReminders = (foreshow: AnnouncedBroadcast): Promise<void> => enqueue(() => writeEntries(foreshow))

/** Adds the reminders of an announcement. Returns whether that worked; otherwise shows a message. */
export async function addReminders(foreshow: AnnouncedBroadcast): Promise<boolean> {
  try {
    await writeReminders(foreshow)
    return true
  }
  catch (error) {
    console.error('calendar', error)
    toast('添加失败')
    return false
  }
}

/**
 * Updates the calendar to an anchor's current announcements: moves changed broadcasts, and deletes cancelled ones and
 * those the user no longer follows.
 */
export const syncRemindersOfAnchor = (userId: number, foreshows: ImRoomForeshow[]): Promise<void> => enqueue(async () => {
  for (const [id, known] of Object.entries(all())) {
    if (known.userId !== userId)
      continue
    const now = foreshows.find(one => String(one.id) === id)
    if (now && (isOwn(now) || now.isForeshow === 0)) {
      if (datesOf(now) !== known.said)
        await writeEntries(now)
    }
    else if (known.until > serverNow()) {
      await deleteEntries(Number(id))
    }
    else {
      saveReminder(Number(id))
    }
  }
})

/** Returns the anchors for whose broadcasts there are reminders. */
export const anchorsWithReminders = (): number[] => [...new Set(Object.values(all()).map(({ userId }) => userId))]
