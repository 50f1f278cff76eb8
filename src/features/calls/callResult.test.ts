/*
 * Checks the chat message built when a one-to-one call ends, seen from either side.
 */
import { expect, it } from 'vitest'
import { handleRtcMessage } from './callResult'

it.each([
  ['rejectCall', 0, '903', '已拒绝', 1],
  ['rejectCall', 1, '903', '对方已拒绝', 2],
  ['hangup', 1, '905', '通话结束', 2],
  ['busyCall', 0, '904', '对方正忙', 1],
] as const)('records %s from side %d', (event, direction, action, text, sender) => {
  const message = handleRtcMessage({ event, direction, type: 'voice', callTime: '01:20', userId: 1, peerId: 2 })
  // The two ids add up to 3, so `3 - sender` is the other person; only a hangup keeps its
  // duration.
  expect(message).toMatchObject({ action, sender, receiver: 3 - sender, callTime: event === 'hangup' ? '01:20' : '' })
  expect(JSON.parse(message.content)).toEqual({ text, type: 'voice' })
})
