import { Capacitor, registerPlugin } from '@capacitor/core'

export interface PluginEvent {
  key: string
  data: any
}

type Work = (given?: any) => Promise<unknown>

/** Calls and meetings as the phone itself leads them, with its own screens */
export interface CallPlugin extends Record<
  | 'setupAppConfig' | 'setupContactList' | 'setupGroupMemberList'
  | 'callSingleVoice' | 'callSingleVideo' | 'callRoomVoice' | 'callRoomVideo' | 'recallRoomVoice' | 'recallRoomVideo'
  | 'onWebrtcEventMessage' | 'onSingleIncomingCall' | 'onRoomIncomingCall'
  | 'onReceiveMeetingRing' | 'onJoinMeeting' | 'onCreateMeeting',
  Work
> {
  addListener: (name: 'LivekitMeetingEvent', heard: (event: PluginEvent) => void) => Promise<unknown>
}

const NAME = 'LivekitMeetingPlugin'

/** Missing on phones that are built without it, and in browsers */
export const callPlugin = Capacitor.isPluginAvailable(NAME) ? registerPlugin<CallPlugin>(NAME) : undefined
