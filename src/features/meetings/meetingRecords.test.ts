/*
 * Saves one attended and one declined meeting, then checks what the records hold and where links
 * to them lead. The steps share one signed-in user and the same tables, so the later expectations
 * depend on the earlier writes.
 */
import type { MeetingRoomInfo } from '@/wire/livekit'
import { expect, it, vi } from 'vitest'
import { findCallRoomTag } from '@/data/messages/calls'
import { insertFriend } from '@/data/people/users'
import { signInForTest } from '@/data/testAccount'
import { declineAndSaveMeeting } from './declineAndSaveMeeting'
import { resolveLinkConfirmationPage } from './linkConfirmationPage'
import { createLivekitMessage } from './meetingRecords'

// The factory replaces the whole module, so code under test that uses another export of it needs
// that export added here.
vi.mock('@/api/livekit', () => ({ rejectMeet: async () => {} }))

const infoOf = (tag: string): MeetingRoomInfo => ({ tag, uid: 2, name: '博文', title: '', description: '', muted: false, dueTime: '', member: {}, createAt: 0 })

it('keeps an earlier record when the user declines a meeting, and lets a link join only such a meeting', async () => {
  await signInForTest(1, '安娜')
  await createLivekitMessage({ roomTag: 'joined', uid: 2, name: '博文', member: {}, enterTime: '2027-01-01 10:00:00', callTime: '00:10:00' })
  await declineAndSaveMeeting(infoOf('joined'))
  await declineAndSaveMeeting(infoOf('put off'))
  expect(await findCallRoomTag('joined')).toMatchObject({ enterTime: '2027-01-01 10:00:00', callTime: '00:10:00' })
  expect(await findCallRoomTag('put off')).toMatchObject({ enterTime: '', callTime: '00:00:00' })

  const openedByLink = async (tag: string) => (await resolveLinkConfirmationPage({ type: 'metting', tag }, true))?.url
  // 'joined' has a stay of ten minutes and gives no url; 'put off' with 00:00:00 and 'unknown'
  // without a record both lead to the page.
  expect(await Promise.all(['joined', 'put off', 'unknown'].map(openedByLink))).toEqual([undefined, '/pages/livekit/playing', '/pages/livekit/playing'])

  await insertFriend({ id: 2, name: '博文' })
  // The saved name 博文 must win over 妈妈 from the link. `toMatchObject` leaves user 3 unchecked.
  expect(await resolveLinkConfirmationPage({ type: 'quick', group: '[{"id":2,"name":"妈妈"},{"id":3,"name":"晨曦"}]' })).toMatchObject({ handover: { 2: '博文' } })
})
