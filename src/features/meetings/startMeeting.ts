import type { DeviceChoice } from './meeting'
import type { PageParams } from '@/frame/stack/urls'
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
 * Opens the meeting page, which creates or joins a meeting. The page replaces all others, so that going back leads to
 * the chats. Returns false during a call, or if the user doesn't want to lose unsaved input.
 */
export const openMeetingPage = async (params: PageParams, options: MeetingPageOptions): Promise<boolean> =>
  await confirmIfAnyInputUnsaved() && ensureNotInCall() && navigate('reLaunch', '/pages/livekit/metting', { params, handover: options })

/** Joins an existing meeting. Returns false if `openMeetingPage` does, or if the user has left the current page. */
export async function joinMeeting(number: string, devices: DeviceChoice = { microphone: false, camera: false }): Promise<boolean> {
  if (!ensureNotInCall())
    return false
  const canContinue = createStillOnPageCheck()
  // A wrong number rejects here, so that the page on which the user typed it shows the error.
  const { data: { uid, name, tag, title, description, muted } } = await getRoomInfo(number)
  if (!await canContinue())
    return false
  if (!callPlugin)
    return openMeetingPage({ type: 'metting', tag }, { devices })
  // A call may have begun to ring meanwhile.
  if (!ensureNotInCall())
    return false
  await callPlugin.onJoinMeeting({ uid, name, tag, title, description, muted, microphoneOn: devices.microphone, cameraOn: devices.camera, fromGroupMode: false })
  return true
}
