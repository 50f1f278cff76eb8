import type { Wish } from './meeting'
import type { CallMemberMap } from '@/wire/webrtc'
import { getRoomInfo } from '@/api/livekit'
import { mayCloseAll } from '@/frame/fields/keepWritten'
import { fromHere } from '@/frame/fromHere'
import { navigate } from '@/frame/stack/stack'
import { callPlugin } from '@/platform/callPlugin'
import { isLineFree } from '../media/line'

/** What the room page is opened with: people to ring for a new meeting, or what to switch on in one that there is */
export interface Entrance {
  people?: CallMemberMap
  wish?: Wish
}

/** Picks people and begins a meeting with them. */
export async function startQuickMeeting(): Promise<void> {
  if (!isLineFree())
    return
  if (callPlugin)
    await callPlugin.onCreateMeeting({ fromGroupMode: false })
  else
    navigate('navigateTo', '/pages/livekit/inviteBook')
}

/**
 * Opens the room in the place of every other page: the way back leads to the chats, not to where somebody rang.
 * Answers false when the user is in another one, or thinks better of it.
 */
export async function joinMeeting(number: string, wish: Wish = { microphone: false, camera: false }): Promise<boolean> {
  if (!isLineFree())
    return false
  const isHere = fromHere()
  // A wrong number is told where it was typed.
  const { data: { uid, name, tag, title, description, muted } } = await getRoomInfo(number)
  if (!await isHere() || (!callPlugin && !await mayCloseAll()))
    return false
  if (callPlugin)
    await callPlugin.onJoinMeeting({ uid, name, tag, title, description, muted, microphoneOn: wish.microphone, cameraOn: wish.camera, fromGroupMode: false })
  else
    navigate('reLaunch', '/pages/livekit/metting', { params: { type: 'metting', tag }, handover: { wish } satisfies Entrance })
  return true
}
