import { uniqueName } from '@/common/ids'
import { panel } from './panel'
import { grantOf } from './permissions'
import { onPhone, shell } from './shell'

export interface CalendarEvent {
  title: string
  description: string
  /** Milliseconds, like `end` */
  start: number
  end: number
}

const REMIND_MINUTES = 15

interface Calendar {
  /** Answers what the calendar calls the event. */
  add: (event: CalendarEvent) => Promise<string>
  remove: (id: string) => Promise<void>
}

async function ofPhone(): Promise<Calendar> {
  const { CapacitorCalendar } = await import('@ebarooni/capacitor-calendar')
  // Android counts back from the start, iPhones count on.
  const alerts = [shell === 'ios' ? -REMIND_MINUTES : REMIND_MINUTES]
  return {
    // Android reads no fractions.
    add: async ({ title, description, start, end }) =>
      (await CapacitorCalendar.createEvent({ title, description, startDate: Math.round(start), endDate: Math.round(end), alerts })).id,
    // One that its owner has taken out himself isn't found.
    remove: id => CapacitorCalendar.deleteEvent({ id }).catch(error => console.debug('calendar', id, error)),
  }
}

/** Whole seconds of the world's time, as calendars write them */
const stamp = (time: number) => `${new Date(time).toISOString().replace(/[-:]|\.\d+/g, '')}`
const quoted = (text: string) => text.replace(/[\\;,]/g, '\\$&').replace(/\r?\n/g, '\\n')

function calendarFile(events: (CalendarEvent & { id: string })[]): string {
  return ['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:Mivora', ...events.flatMap(({ id, title, description, start, end }) => [
    'BEGIN:VEVENT',
    `UID:${id}`,
    `DTSTAMP:${stamp(start)}`,
    `DTSTART:${stamp(start)}`,
    `DTEND:${stamp(end)}`,
    `SUMMARY:${quoted(title)}`,
    `DESCRIPTION:${quoted(description)}`,
    'BEGIN:VALARM',
    'ACTION:DISPLAY',
    `DESCRIPTION:${quoted(title)}`,
    `TRIGGER:-PT${REMIND_MINUTES}M`,
    'END:VALARM',
    'END:VEVENT',
  ]), 'END:VCALENDAR', ''].join('\r\n')
}

/** A browser reaches no calendar: it gives a file that the computer's own one opens. The panel keeps one itself. */
function hand(events: (CalendarEvent & { id: string })[]): void {
  if (panel)
    return panel.postMessage({ source: 'mivora-app', type: 'calendar', events }, location.origin)
  const link = document.createElement('a')
  link.href = URL.createObjectURL(new Blob([calendarFile(events)], { type: 'text/calendar' }))
  link.download = `${events[0].title}.ics`
  link.click()
  URL.revokeObjectURL(link.href)
}

async function mustBeAllowed(): Promise<void> {
  if (await grantOf('calendar') !== 'granted')
    throw new Error('the calendar isn\'t open to this app')
}

/** Writes all of them or none, each with a reminder a quarter of an hour before it. Answers their ids; rejects without the permission "calendar". */
export async function addCalendarEvents(events: CalendarEvent[]): Promise<string[]> {
  await mustBeAllowed()
  if (!onPhone) {
    const named = events.map(event => ({ ...event, id: uniqueName() }))
    if (named.length)
      hand(named)
    return named.map(({ id }) => id)
  }
  const calendar = await ofPhone()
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

/** Takes events out again. False in a browser, whose user has to do it himself. */
export async function deleteCalendarEvents(ids: string[]): Promise<boolean> {
  await mustBeAllowed()
  if (onPhone)
    await Promise.all(ids.map((await ofPhone()).remove))
  panel?.postMessage({ source: 'mivora-app', type: 'calendarGone', ids }, location.origin)
  return onPhone || !!panel
}
