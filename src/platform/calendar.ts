import { uniqueName } from '@/common/ids'
import { devPanel } from './devPanel'
import { getPermissionState } from './permissions'
import { isNativeApp, platform } from './platform'

export interface CalendarEvent {
  title: string
  description: string
  /** In milliseconds, like `end` */
  start: number
  end: number
}

const REMINDER_MINUTES = 15

interface Calendar {
  /** Adds an event and returns its id in the calendar. */
  add: (event: CalendarEvent) => Promise<string>
  remove: (id: string) => Promise<void>
}

async function openPhoneCalendar(): Promise<Calendar> {
  const { CapacitorCalendar } = await import('@ebarooni/capacitor-calendar')
  // Android counts the minutes before the start, iPhones after it.
  const alerts = [platform === 'ios' ? -REMINDER_MINUTES : REMINDER_MINUTES]
  return {
    // Android accepts only whole milliseconds.
    add: async ({ title, description, start, end }) =>
      (await CapacitorCalendar.createEvent({ title, description, startDate: Math.round(start), endDate: Math.round(end), alerts })).id,
    // Ignore events that the user has deleted in the calendar app.
    remove: id => CapacitorCalendar.deleteEvent({ id }).catch(error => console.debug('calendar', id, error)),
  }
}

/** Formats a time for iCalendar files: UTC, without milliseconds. */
const formatTime = (time: number) => `${new Date(time).toISOString().replace(/[-:]|\.\d+/g, '')}`
const escapeText = (text: string) => text.replace(/[\\;,]/g, '\\$&').replace(/\r?\n/g, '\\n')

function createCalendarFile(events: (CalendarEvent & { id: string })[]): string {
  return ['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:Mivora', ...events.flatMap(({ id, title, description, start, end }) => [
    'BEGIN:VEVENT',
    `UID:${id}`,
    `DTSTAMP:${formatTime(start)}`,
    `DTSTART:${formatTime(start)}`,
    `DTEND:${formatTime(end)}`,
    `SUMMARY:${escapeText(title)}`,
    `DESCRIPTION:${escapeText(description)}`,
    'BEGIN:VALARM',
    'ACTION:DISPLAY',
    `DESCRIPTION:${escapeText(title)}`,
    `TRIGGER:-PT${REMINDER_MINUTES}M`,
    'END:VALARM',
    'END:VEVENT',
  ]), 'END:VCALENDAR', ''].join('\r\n')
}

/**
 * Browsers can't access the calendar, so the user gets a file to open in it. In the development panel, events go to its
 * own calendar.
 */
function exportEvents(events: (CalendarEvent & { id: string })[]): void {
  if (devPanel)
    return devPanel.postMessage({ source: 'mivora-app', type: 'calendar', events }, location.origin)
  const link = document.createElement('a')
  link.href = URL.createObjectURL(new Blob([createCalendarFile(events)], { type: 'text/calendar' }))
  link.download = `${events[0].title}.ics`
  link.click()
  URL.revokeObjectURL(link.href)
}

async function ensurePermission(): Promise<void> {
  if (await getPermissionState('calendar') !== 'granted')
    throw new Error('the calendar isn\'t open to this app')
}

/**
 * Adds all events or none, each with a reminder 15 minutes before. Returns their ids. Rejects without the calendar
 * permission.
 */
export async function addCalendarEvents(events: CalendarEvent[]): Promise<string[]> {
  await ensurePermission()
  if (!isNativeApp) {
    const named = events.map(event => ({ ...event, id: uniqueName() }))
    if (named.length)
      exportEvents(named)
    return named.map(({ id }) => id)
  }
  const calendar = await openPhoneCalendar()
  const ids: string[] = []
  try {
    for (const event of events)
      ids.push(await calendar.add(event))
    return ids
  }
  catch (error) {
    await Promise.all(ids.map(calendar.remove))
    throw error
  }
}

/** Deletes events. Returns false in browsers, where the user must do it. */
export async function deleteCalendarEvents(ids: string[]): Promise<boolean> {
  await ensurePermission()
  if (isNativeApp)
    await Promise.all(ids.map((await openPhoneCalendar()).remove))
  devPanel?.postMessage({ source: 'mivora-app', type: 'calendarGone', ids }, location.origin)
  return isNativeApp || !!devPanel
}
