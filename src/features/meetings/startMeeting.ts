import type { DeviceChoice } from './meeting'
import type { CallMemberMap } from '@/wire/webrtc'
import { getRoomInfo } from '@/api/livekit'
import { confirmClosingAllPages } from '@/frame/fields/confirmLeaving'
import { createPageGuard } from '@/frame/pageGuard'
import { navigate } from '@/frame/stack/stack'
import { callPlugin } from '@/platform/callPlugin'
import { ensureNotInCall } from '../media/callSlot'

/** Passed to the meeting page: people to invite to a new meeting, or the devices to turn on when joining an existing one */
export interface MeetingPageOptions {
  people?: CallMemberMap
  devices?: DeviceChoice
}

/** Opens the page on which the user picks people and starts a meeting with them. */
export async function startQuickMeeting(): Promise<void> {
  if (!ensureNotInCall())
    return
  if (callPlugin)
    await callPlugin.onCreateMeeting({ fromGroupMode: false })
  else
    navigate('navigateTo', '/pages/livekit/inviteBook')
}

/**
 * Joins a meeting. Its page replaces all others, so that going back leads to the chats. Returns false when the user is
 * in another call or has cancelled.
 */
export async function joinMeeting(number: string, devices: DeviceChoice = { microphone: false, camera: false }): Promise<boolean> {
  if (!ensureNotInCall())
    return false
  const canContinue = createPageGuard()
  // A wrong number rejects here, so that the page on which it was typed shows the error.
  const { data: { uid, name, tag, title, description, muted } } = await getRoomInfo(number)
  if (!await canContinue() || (!callPlugin && !await confirmClosingAllPages()))
    return false
  if (callPlugin)
    await callPlugin.onJoinMeeting({ uid, name, tag, title, description, muted, microphoneOn: devices.microphone, cameraOn: devices.camera, fromGroupMode: false })
  else
    navigate('reLaunch', '/pages/livekit/metting', { params: { type: 'metting', tag }, handover: { devices } satisfies MeetingPageOptions })
  return true
}
