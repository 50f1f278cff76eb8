import { Capacitor, registerPlugin } from '@capacitor/core'

export interface PluginEvent {
  key: string
  data: any
}

type PluginMethod = (given?: any) => Promise<unknown>

/** The native plug-in for calls and meetings, which has its own screens */
export interface CallPlugin extends Record<
  | 'setupAppConfig' | 'setupContactList' | 'setupGroupMemberList'
  | 'callSingleVoice' | 'callSingleVideo' | 'callRoomVoice' | 'callRoomVideo' | 'recallRoomVoice' | 'recallRoomVideo'
  | 'onWebrtcEventMessage' | 'onSingleIncomingCall' | 'onRoomIncomingCall'
  | 'onReceiveMeetingRing' | 'onJoinMeeting' | 'onCreateMeeting',
  PluginMethod
> {
  addListener: (name: 'LivekitMeetingEvent', listener: (event: PluginEvent) => void) => Promise<unknown>
}

const NAME = 'LivekitMeetingPlugin'

/** The native plug-in; undefined in browsers and in apps built without it */
export const callPlugin = Capacitor.isPluginAvailable(NAME) ? registerPlugin<CallPlugin>(NAME) : undefined
