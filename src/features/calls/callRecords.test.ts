/*
 * Checks how call durations are formatted and how saved call records, some with malformed fields,
 * are read back.
 */
import { expect, it } from 'vitest'
import { callMembersOf, callStartAndDurationOf } from './callRecords'
import { formatCallDuration } from './formatCallDuration'

it.each([
  [0, '00:00:00'],
  [65, '00:01:05'],
  [3725, '01:02:05'],
  [360_000, '100:00:00'],
])('formats %d seconds as %s', (seconds, text) => expect(formatCallDuration(seconds)).toBe(text))

// 01:02:05 is 3725 seconds, so the start lies 3,725,000 ms before `createTime`; text in another
// form is kept and moves nothing.
it.each([
  ['01:02:05', 3_725_000, '62分05秒'],
  ['', 0, '0分0秒'],
  ['01分02秒', 0, '01分02秒'],
])('computes start and duration of a call saved as "%s"', (callTime, before, duration) =>
  expect(callStartAndDurationOf({ callTime, createTime: 5_000_000 })).toEqual({ start: 5_000_000 - before, duration }))

it('parses member lists written by other apps', () => {
  // "x" isn't a positive number, so its entry goes; a name that isn't a string becomes empty.
  expect(callMembersOf({ memberList: '{"1":"陈雨","x":"?","2":{"toString":1}}' })).toEqual([{ id: 1, name: '陈雨' }, { id: 2, name: '' }])
  expect(callMembersOf({ memberList: 'nothing' })).toEqual([])
  expect(callMembersOf({ memberList: JSON.stringify({ 3: '\u202Egnp.exe' }) })).toEqual([{ id: 3, name: 'gnp.exe' }])
})
