import type { CalendarEvent } from '@/platform/calendar'
import type { ImRoomForeshow } from '@/wire/liveHall'
import { getScheduledBroadcastsOf } from '@/api/liveHall'
import { createQueue } from '@/common/flow/createQueue'
import { sameId } from '@/common/ids'
import { calculateBroadcastStarts } from '@/common/time/broadcastStarts'
import { serverNow } from '@/common/time/serverTime'
import { parseTimeOrNow } from '@/common/time/time'
import { confirm, toast } from '@/frame/overlays'
import { addCalendarEvents, deleteCalendarEvents } from '@/platform/calendar'
import { getPermissionState, requestPermission } from '@/platform/permissions'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface StoredValues {
    /** The user's calendar entries for scheduled broadcasts, by the broadcast's id */
    [reminders: `${number}_reminders`]: Record<string, Reminder>
  }
}

/**
 * The calendar entries of one scheduled broadcast. `said`: the broadcast's dates when they were written, to notice
 * changes
 */
interface Reminder {
  userId: number
  said: string
  events: string[]
  /** When the scheduled broadcast expires; a weekly broadcast repeats until then */
  until: number
}

export type ScheduledBroadcast = Pick<ImRoomForeshow, 'id' | 'userId' | 'openRoomTime' | 'repeatTime' | 'expirationTime' | 'foreshowContent'>

const TITLE = '开播提醒'

const storageKey = () => `${useUser().user?.id ?? 0}_reminders` as const
const storedReminders = () => getItem(storageKey()) ?? {}

function saveReminder(id: number, reminder?: Reminder): void {
  const { [id]: _, ...others } = storedReminders()
  setItem(storageKey(), reminder ? { ...others, [id]: reminder } : others)
}

const datesOf = ({ openRoomTime, repeatTime, expirationTime }: ScheduledBroadcast) => [openRoomTime, repeatTime, expirationTime].join()
const isOwn = ({ userId }: Pick<ScheduledBroadcast, 'userId'>) => sameId(userId, useUser().user?.id)

/** Returns whether the app may use the calendar. Before requesting the permission, explains what it's needed for. */
export async function ensureCalendarPermission(): Promise<boolean> {
  if (await getPermissionState('calendar') === 'granted')
    return true
  if (!await confirm('需要日历权限以同步日程', { title: '权限提示' }))
    return false
  return await requestPermission('calendar') === 'granted'
}

async function deleteEntries(id: number): Promise<void> {
  const existing = storedReminders()[id]
  if (!existing)
    return
  await deleteCalendarEvents(existing.events)
  saveReminder(id)
}

async function writeEntries(broadcast: ScheduledBroadcast): Promise<void> {
  const { id, userId, openRoomTime, expirationTime, foreshowContent } = broadcast
  const startTimes = calculateBroadcastStarts(broadcast)
  // A repeated broadcast may expire before any of its weekdays comes. Then its anchor still gets a reminder for the
  // first start time; viewers get none.
  const futureStartTimes = (!startTimes.length && isOwn(broadcast) ? [parseTimeOrNow(openRoomTime)] : startTimes).filter(time => time > serverNow())
  await deleteEntries(id)
  if (!futureStartTimes.length)
    return
  const description = foreshowContent || (isOwn(broadcast) ? '' : TITLE)
  const events = await addCalendarEvents(futureStartTimes.map((start): CalendarEvent => ({ title: TITLE, description, start, end: start })))
  saveReminder(id, { userId, said: datesOf(broadcast), events, until: parseTimeOrNow(expirationTime) })
}

/**
 * Runs changes of the calendar one after the other, because a page and the update after the app's start may change the
 * same entries.
 */
const enqueue = createQueue()

/** Deletes a scheduled broadcast's reminders from the calendar. */
export const removeRemindersOfBroadcast = (id: number): Promise<void> => enqueue(() => deleteEntries(id))

/**
 * Writes a reminder into the calendar for each future date of a scheduled broadcast, 15 minutes before it starts, and
 * deletes the earlier entries. If that fails, shows a message and returns false.
 */
export async function addRemindersOfBroadcast(broadcast: ScheduledBroadcast): Promise<boolean> {
  try {
    await enqueue(() => writeEntries(broadcast))
    return true
  }
  catch (error) {
    console.error('calendar', error)
    toast('添加失败')
    return false
  }
}

/**
 * Updates the existing reminders of an anchor's scheduled broadcasts: moves those of changed broadcasts, and deletes
 * those of cancelled ones and of those for which the user has turned reminders off. Adds none for other broadcasts.
 */
const updateExistingRemindersOfAnchor = (userId: number, currentBroadcasts: ImRoomForeshow[]): Promise<void> => enqueue(async () => {
  for (const [id, reminder] of Object.entries(storedReminders())) {
    if (reminder.userId !== userId)
      continue
    const broadcast = currentBroadcasts.find(one => String(one.id) === id)
    if (broadcast && (isOwn(broadcast) || broadcast.isForeshow === 0)) {
      if (datesOf(broadcast) !== reminder.said)
        await writeEntries(broadcast)
    }
    else if (reminder.until > serverNow()) {
      await deleteEntries(Number(id))
    }
    else {
      saveReminder(Number(id))
    }
  }
})

/** Fetches an anchor's scheduled broadcasts, and updates the user's calendar reminders for those that have changed. */
export async function fetchScheduleAndUpdateReminders(userId: number, quiet = false): Promise<ImRoomForeshow[]> {
  const { data: { content } } = await getScheduledBroadcastsOf(userId, quiet)
  updateExistingRemindersOfAnchor(userId, content).catch(error => console.debug('reminders', error))
  return content
}

/** Returns the ids of the anchors for whose scheduled broadcasts the calendar contains reminders. */
export const anchorsWithReminders = (): number[] => [...new Set(Object.values(storedReminders()).map(({ userId }) => userId))]
