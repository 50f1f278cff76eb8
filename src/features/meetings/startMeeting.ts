import type { DeviceChoice } from './meeting'
import type { CallMemberMap } from '@/wire/webrtc'
import { getRoomInfo } from '@/api/livekit'
import { confirmIfAnyInputUnsaved } from '@/frame/fields/unsavedInput'
import { navigate } from '@/frame/stack/stack'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { callPlugin } from '@/platform/callPlugin'
import { ensureNotInCall } from '../media/callSlot'

/** Passed to the meeting page: the people to invite to a new meeting, and the devices to turn on */
export interface MeetingPageOptions {
  people?: CallMemberMap
  devices?: DeviceChoice
}

/**
 * Opens the page on which the user picks people and starts a meeting with them. During a call it only shows an error.
 */
export async function openQuickMeetingSetup(): Promise<void> {
  if (!ensureNotInCall())
    return
  if (callPlugin)
    await callPlugin.onCreateMeeting({ fromGroupMode: false })
  else
    navigate('navigateTo', '/pages/livekit/inviteBook')
}

/**
 * Opens the page of an existing meeting, which joins it. The page replaces all others, so that going back leads to the
 * chats. Returns false if the user is in a call, has left the current page, or doesn't want to lose unsaved input.
 */
export async function joinMeeting(number: string, devices: DeviceChoice = { microphone: false, camera: false }): Promise<boolean> {
  if (!ensureNotInCall())
    return false
  const canContinue = createStillOnPageCheck()
  // A wrong number rejects here, so that the page on which the user typed it shows the error.
  const { data: { uid, name, tag, title, description, muted } } = await getRoomInfo(number)
  if (!await canContinue() || (!callPlugin && !await confirmIfAnyInputUnsaved()))
    return false
  if (callPlugin)
    await callPlugin.onJoinMeeting({ uid, name, tag, title, description, muted, microphoneOn: devices.microphone, cameraOn: devices.camera, fromGroupMode: false })
  else
    navigate('reLaunch', '/pages/livekit/metting', { params: { type: 'metting', tag }, handover: { devices } satisfies MeetingPageOptions })
  return true
}
