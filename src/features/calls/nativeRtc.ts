import type { Line } from '../media/line'
import type { CallKind } from './call'
import type { CallEnd } from './callResult'
import type { PluginEvent } from '@/platform/callPlugin'
import type { SocketPacket } from '@/wire/packet'
import type { CallMemberMap } from '@/wire/webrtc'
import { watch } from 'vue'
import { busyCall, busyCalls } from '@/api/webrtc'
import { sameId } from '@/common/ids'
import { formatTime, twoDigits } from '@/common/time/time'
import { siteinfo } from '@/config/siteinfo'
import { findFriends } from '@/data/people/users'
import { followStored } from '@/data/stored'
import { jump_url } from '@/frame/navigation'
import { sendBufferTag } from '@/messaging/line/connection'
import { callPlugin } from '@/platform/callPlugin'
import { state } from '@/session/state'
import { useUser } from '@/store/user'
import { ACTION, kindOf } from '@/wire/packets'
import { takeLine } from '../media/line'
import { createLivekitMessage } from '../meetings/records'
import { clockText } from './clock'
import { isMissed, keepInChat, keepMissed, keepRecord, readNames } from './records'

/** On phones that have the plug-in, calls and meetings run in it; the app tells it who calls, and keeps what became of it. */
export const isUIKitEnable = (): boolean => !!callPlugin

interface Contact {
  id: number
  name: string
  logo: string
}

/** The most people that the plug-in lets pick */
const MOST = 9
const pictureOf = (uid: number | string) => `${siteinfo.baseUrl}${siteinfo.avatarConst}${uid}`
const contact = (id: number, name: string): Contact => ({ id, name, logo: pictureOf(id) })

async function contacts(): Promise<Contact[]> {
  const me = useUser().user?.id
  return (await findFriends()).filter(({ id }) => id !== me).map(({ id, alias, name }) => contact(id, alias || name))
}

const tell = (work: Promise<unknown>) => void work.catch(error => console.error('call plug-in', error))

/** What the plug-in does on the line */
let line: Line | undefined
function free(): void {
  line?.release()
  line = undefined
}

/** A call or a meeting that the plug-in doesn't begin leaves the line free. */
export async function take(from: number, begin: () => Promise<unknown>): Promise<void> {
  line = takeLine(from)
  try {
    await begin()
  }
  catch (error) {
    free()
    sendBufferTag('')
    throw error
  }
}

/** Tells the plug-in who is signed in. */
async function setup(): Promise<void> {
  const { token, user } = useUser()
  await callPlugin!.setupAppConfig({
    'self.id': user!.id,
    'self.name': user!.name,
    'self.logo': '',
    'api.host': siteinfo.baseUrl,
    'api.token': token,
    'ice.servers': siteinfo.iceServers,
    'livekit.uri': siteinfo.livekit_host,
    'logo.uri': pictureOf('{uid}'),
  })
}

/** From the start of the app on: the plug-in knows each user who signs in, and the friends as they are. */
export function followUser(): void {
  callPlugin!.addListener('LivekitMeetingEvent', event => tell(handleListenNative(event)))
  watch(() => state.phase, phase => phase === 'ready' && tell(setup()), { immediate: true })
  followStored(['Users'], async () => callPlugin!.setupContactList({ friends: await contacts() }))
}

export const callSingle = (id: number, kind: CallKind): Promise<void> =>
  take(id, () => (kind === 'voice' ? callPlugin!.callSingleVoice : callPlugin!.callSingleVideo)({ id }))

/** Lets the user pick among the friends, in the plug-in's own list. */
export async function callMulti(kind: CallKind): Promise<void> {
  await (kind === 'voice' ? callPlugin!.callRoomVoice : callPlugin!.callRoomVideo)({ maximumNumber: MOST, members: await contacts() })
}

/** Calls the same people again, friends or not. */
export async function recallRoom(people: CallMemberMap, kind: CallKind): Promise<void> {
  const others = Object.entries(people).map(([id, name]) => contact(Number(id), name)).filter(({ id }) => id !== useUser().user?.id)
  const known = await contacts()
  const members = [...known, ...others.filter(({ id }) => !known.some(friend => friend.id === id))]
  await (kind === 'voice' ? callPlugin!.recallRoomVoice : callPlugin!.recallRoomVideo)({ maximumNumber: MOST, idList: others.map(({ id }) => id), members })
}

/** A group's call is a meeting of its members. */
export async function handleGroupMetting(members: { id: number, name: string }[]): Promise<void> {
  await callPlugin!.setupGroupMemberList({ members })
  await callPlugin!.onCreateMeeting({ fromGroupMode: true })
}

/** Takes the packets of calls in place of the app's own call pages. */
export function checkNativeCall(packet: SocketPacket): void {
  const user = useUser()
  const { sender, action, content, extra, timestamp } = packet
  const signal = { sender, action, content, extra, timestamp }
  const { to, later } = kindOf(packet) ?? {}
  const ofOne = later === 'missedCall'
  if (!ofOne && later !== 'missedGroupCall') {
    if (to === 'calls')
      tell(callPlugin!.onWebrtcEventMessage(signal))
    if (action === ACTION.callCancelled && sameId(user.callId, sender))
      free()
    return
  }
  if (isMissed(packet))
    return void keepMissed(packet)
  // The same person calls again: that app has started anew.
  if (ofOne && sameId(user.callId, sender))
    free()
  if (user.onLine) {
    (ofOne ? busyCall(sender) : busyCalls(String(extra))).catch(error => console.debug('busy', error))
    return
  }
  if (ofOne)
    return tell(take(Number(sender), () => callPlugin!.onSingleIncomingCall(signal)))
  sendBufferTag(String(extra))
  const logos = Object.fromEntries(Object.keys(readNames(content)).map(id => [id, pictureOf(id)]))
  const message = Object.fromEntries(Object.entries(signal).map(([name, value]) => [`message.${name}`, value]))
  tell(take(Number(sender), () => callPlugin!.onRoomIncomingCall({ 'member.logo': logos, ...message })))
}

const seconds = (duration: number) => Math.floor(duration / 1000)

const EVENTS: CallEnd['event'][] = ['hangup', 'cancelCall', 'rejectCall', 'busyCall', 'noAnswer', 'noAnswer']
const RESULTS = ['hangup', 'cancelCall', 'rejectCall', undefined, 'timedOut', 'unanswered'] as const

/** A duration as the plug-in's meetings are kept: parts that are zero are left out. */
export function formatSeconds(whole: number): string {
  if (whole < 60)
    return `${whole}秒`
  const parts: [number, string][] = [
    [Math.floor(whole / 86_400), '天'],
    [Math.floor(whole / 3600) % 24, '小时'],
    [Math.floor(whole / 60) % 60, '分'],
    [whole % 60, '秒'],
  ]
  return parts.map(([value, unit], at) => value ? `${at < 2 ? value : twoDigits(value)}${unit}` : '').join('')
}

const now = () => formatTime(undefined, 'yyyy-mm-dd hh:MM:ss')

/** What the plug-in reports of calls and meetings; anything else is its own affair. */
export async function handleListenNative({ key, data }: PluginEvent): Promise<void> {
  const user = useUser()
  const me = user.user?.id
  if (key === 'ACTION_CALL_SET_ROOM_TAG') {
    sendBufferTag(String(data))
  }
  else if (key === 'ACTION_START_ROOM_CALLING') {
    line ??= takeLine()
  }
  else if (key === 'ACTION_CALL_FINISHED') {
    free()
    const event = EVENTS[data.state]
    if (event && me)
      await keepInChat({ event, direction: data.role === 0 ? 0 : 1, type: data.type === 0 ? 'voice' : 'video', callTime: clockText(seconds(data.duration)), userId: me, peerId: data.uid })
  }
  else if (key === 'ACTION_ROOM_CALL_FINISHED') {
    free()
    sendBufferTag('')
    const result = RESULTS[data.state]
    await keepRecord({ tag: data.tag, host: data.uid, people: readNames(data.member), isVideo: data.type === 11 }, result, result === 'hangup' ? clockText(seconds(data.duration)) : '')
  }
  else if (key === 'ACTION_MEETING_FINISHED' || key === 'ACTION_MEETING_RING') {
    free()
    const isOver = key === 'ACTION_MEETING_FINISHED'
    const { tag, uid, name, members, title, description, dueTime, duration } = data
    await createLivekitMessage({
      roomTag: tag,
      uid,
      name,
      member: members ?? {},
      isUnread: !isOver,
      callTime: isOver ? formatSeconds(Math.ceil(duration / 1000)) : '',
      enterTime: now(),
      title,
      description,
      dueTime,
    })
  }
  else if (key === 'ACTION_ROOM_SHARE') {
    jump_url('/pages/share/index', { type: 2, meeting_type: 'android', id: data.id })
  }
}
