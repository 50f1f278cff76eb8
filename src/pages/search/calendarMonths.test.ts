import { expect, it } from 'vitest'
import { createMonthsContaining } from './calendarMonths'

const drawn = (days: string[]) => createMonthsContaining(days).map(({ name, weeks }) => [name, ...weeks.map(week => week.map(day => day?.day ?? '.').join(' '))])

it('creates a calendar page for each month with messages, skipping empty months', () => {
  expect(drawn(['2026-05-20', '2026-03-05']).map(([name]) => name)).toEqual(['2026年03月', '2026年05月'])
})

it.each([
  ['a month that begins on a Sunday', '2026-03-05', ['. . . . . . 1', '2 3 4 5 6 7 8', '9 10 11 12 13 14 15', '16 17 18 19 20 21 22', '23 24 25 26 27 28 29', '30 31 . . . . .']],
  ['a February of four whole weeks', '2027-02-28', ['1 2 3 4 5 6 7', '8 9 10 11 12 13 14', '15 16 17 18 19 20 21', '22 23 24 25 26 27 28']],
])('lays out %s', (_, day, weeks) => {
  expect(drawn([day])[0].slice(1)).toEqual(weeks)
})
