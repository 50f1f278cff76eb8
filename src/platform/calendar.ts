import { createRandomId } from '@/common/ids'
import { devPanel } from './devPanel'
import { getPermissionState } from './permissions'
import { isNativeApp } from './platform'

export interface CalendarEvent {
  title: string
  description: string
  /** `start` and `end` are times in milliseconds since 1970. */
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
  return {
    async add({ title, description, start, end }) {
      // Android accepts only whole milliseconds. Alerts are minutes after the start, so the one before it is negative.
      const { id } = await CapacitorCalendar.createEvent({ title, description, startDate: Math.round(start), endDate: Math.round(end), alerts: [-REMINDER_MINUTES] })
      // Only browsers return no id.
      return id!
    },
    // Deleting fails if the user has already deleted the event in the calendar app.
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
 * Gives the user a file to open in the calendar app, because browsers can't access the calendar. In the development
 * panel, the events appear in the panel's own calendar.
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
 * Adds all events to the phone's calendar or none, each with a reminder 15 minutes before, and returns their ids.
 * Browsers offer the events as a file. Rejects without the calendar permission.
 */
export async function addCalendarEvents(events: CalendarEvent[]): Promise<string[]> {
  await ensurePermission()
  if (!isNativeApp) {
    const named = events.map(event => ({ ...event, id: createRandomId() }))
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

/**
 * Deletes events from the phone's calendar. Returns false in browsers, where the user must do it. Rejects without the
 * calendar permission.
 */
export async function deleteCalendarEvents(ids: string[]): Promise<boolean> {
  await ensurePermission()
  if (isNativeApp)
    await Promise.all(ids.map((await openPhoneCalendar()).remove))
  devPanel?.postMessage({ source: 'mivora-app', type: 'calendarGone', ids }, location.origin)
  return isNativeApp || !!devPanel
}
