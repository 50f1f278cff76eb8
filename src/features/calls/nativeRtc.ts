import type { CallSlot } from '../media/callSlot'
import type { CallKind } from './call'
import type { CallEnd } from './callResult'
import type { PluginEvent } from '@/platform/callPlugin'
import type { SocketPacket } from '@/wire/packet'
import type { CallMemberMap } from '@/wire/webrtc'
import { watch } from 'vue'
import { busyCall, busyCalls } from '@/api/webrtc'
import { sameId } from '@/common/ids'
import { formatDate, twoDigits } from '@/common/time/time'
import { siteinfo } from '@/config/siteinfo'
import { startLiveQuery } from '@/data/liveQuery'
import { markPacketsHandled } from '@/data/messages/inbox'
import { findFriends } from '@/data/people/users'
import { jump_url } from '@/frame/navigation'
import { sendBufferTag } from '@/messaging/connection/connection'
import { confirmPacketBeforeHandling } from '@/messaging/connection/packetConfirmation'
import { callPlugin } from '@/platform/callPlugin'
import { sessionState } from '@/session/sessionState'
import { useUser } from '@/store/user'
import { ACTION, packetDefinitionOf } from '@/wire/packets'
import { acquireCallSlot } from '../media/callSlot'
import { createLivekitMessage } from '../meetings/meetingRecords'
import { isMissedInvitation, parseMemberNamesById, saveCallInChat, saveMissedCallIfGroup, saveToCallHistory } from './callRecords'
import { formatCallDuration } from './formatCallDuration'

/**
 * Whether this phone has the call plug-in, which then displays calls and meetings instead of the app's pages. The app
 * reports incoming calls to it and saves their records.
 */
export const isUIKitEnable = (): boolean => !!callPlugin

interface Contact {
  id: number
  name: string
  logo: string
}

/** Maximum number of people that can be picked in the plug-in's list */
const MAX_PICKED = 9
const avatarUrlOf = (uid: number | string) => `${siteinfo.baseUrl}${siteinfo.avatarConst}${uid}`
const toContact = (id: number, name: string): Contact => ({ id, name, logo: avatarUrlOf(id) })

async function fetchContacts(): Promise<Contact[]> {
  const me = useUser().user?.id
  return (await findFriends()).filter(({ id }) => id !== me).map(({ id, alias, name }) => toContact(id, alias || name))
}

const logFailure = (work: Promise<unknown>) => void work.catch(error => console.error('call plug-in', error))

/** The call slot held for the plug-in's current call or meeting */
let callSlot: CallSlot | undefined
function releaseCallSlot(): void {
  callSlot?.release()
  callSlot = undefined
}

/**
 * The invitation to the plug-in's latest incoming call. The server delivers it again until it is confirmed, and the app
 * would then record the call a second time, as missed.
 */
let invitation: SocketPacket | undefined
async function confirmInvitation(): Promise<void> {
  const answered = invitation
  invitation = undefined
  if (!answered)
    return
  await markPacketsHandled([answered])
  await confirmPacketBeforeHandling(answered)
}

/**
 * Acquires the call slot and runs `start`, which starts a call or meeting in the plug-in or lets an incoming one ring
 * there. Releases the slot if that fails. Does nothing if the slot is taken. `peer` is only for one-to-one calls: if the
 * peer calls again, the earlier call is over.
 */
export async function startWithCallSlot(start: () => Promise<unknown>, peer?: number): Promise<void> {
  const slot = acquireCallSlot(peer)
  if (!slot)
    return
  callSlot = slot
  try {
    await start()
  }
  catch (error) {
    releaseCallSlot()
    sendBufferTag('')
    throw error
  }
}

/** Passes the signed-in user and the server's settings to the plug-in. */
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
    'logo.uri': avatarUrlOf('{uid}'),
  })
}

/**
 * Starts the connection to the call plug-in when the app starts: listens to its events, and passes on each user who
 * signs in and changes of the friend list.
 */
export function connectCallPlugin(): void {
  callPlugin!.addListener('LivekitMeetingEvent', event => logFailure(handleListenNative(event)))
  watch(() => sessionState.phase, phase => phase === 'ready' && logFailure(setup()), { immediate: true })
  startLiveQuery(['Users'], async () => callPlugin!.setupContactList({ friends: await fetchContacts() }))
}

export const callPersonByPlugin = (id: number, kind: CallKind): Promise<void> =>
  startWithCallSlot(() => (kind === 'voice' ? callPlugin!.callSingleVoice : callPlugin!.callSingleVideo)({ id }), id)

/** Opens the plug-in's own list, in which the user picks friends. The plug-in then calls them. */
export async function pickAndCallByPlugin(kind: CallKind): Promise<void> {
  await (kind === 'voice' ? callPlugin!.callRoomVoice : callPlugin!.callRoomVideo)({ maximumNumber: MAX_PICKED, members: await fetchContacts() })
}

/** Starts a group call with these people, whether they are friends or not. */
export async function startGroupCallByPlugin(people: CallMemberMap, kind: CallKind): Promise<void> {
  const others = Object.entries(people).map(([id, name]) => toContact(Number(id), name)).filter(({ id }) => id !== useUser().user?.id)
  const friends = await fetchContacts()
  const members = [...friends, ...others.filter(({ id }) => !friends.some(friend => friend.id === id))]
  await (kind === 'voice' ? callPlugin!.recallRoomVoice : callPlugin!.recallRoomVideo)({ maximumNumber: MAX_PICKED, idList: others.map(({ id }) => id), members })
}

/** Starts a group call, which the plug-in runs as a meeting of the group's members. */
export async function handleGroupMetting(members: { id: number, name: string }[]): Promise<void> {
  await callPlugin!.setupGroupMemberList({ members })
  await callPlugin!.onCreateMeeting({ fromGroupMode: true })
}

/** Handles the call packets of the message channel on phones with the plug-in, instead of `checkCall`. */
export function checkNativeCall(packet: SocketPacket): void {
  const user = useUser()
  const { sender, action, content, extra, timestamp } = packet
  const signal = { sender, action, content, extra, timestamp }
  const { to, later } = packetDefinitionOf(packet) ?? {}
  const isPairCall = later === 'missedCall'
  if (!isPairCall && later !== 'missedGroupCall') {
    if (to === 'calls')
      logFailure(callPlugin!.onWebrtcEventMessage(signal))
    if (action === ACTION.callCancelled && sameId(user.callId, sender))
      releaseCallSlot()
    return
  }
  if (isMissedInvitation(packet))
    return void saveMissedCallIfGroup(packet)
  // The same person calls again after restarting the app: frees the slot that their previous call still holds.
  if (isPairCall && sameId(user.callId, sender))
    releaseCallSlot()
  if (user.onLine) {
    (isPairCall ? busyCall(sender) : busyCalls(String(extra))).catch(error => console.debug('busy', error))
    return
  }
  invitation = packet
  if (isPairCall)
    return logFailure(startWithCallSlot(() => callPlugin!.onSingleIncomingCall(signal), Number(sender)))
  sendBufferTag(String(extra))
  const logos = Object.fromEntries(Object.keys(parseMemberNamesById(content)).map(id => [id, avatarUrlOf(id)]))
  const message = Object.fromEntries(Object.entries(signal).map(([name, value]) => [`message.${name}`, value]))
  logFailure(startWithCallSlot(() => callPlugin!.onRoomIncomingCall({ 'member.logo': logos, ...message })))
}

const toSeconds = (duration: number) => Math.floor(duration / 1000)

const PAIR_CALL_EVENTS: CallEnd['event'][] = ['hangup', 'cancelCall', 'rejectCall', 'busyCall', 'noAnswer', 'noAnswer']
const GROUP_CALL_RESULTS = ['hangup', 'cancelCall', 'rejectCall', undefined, 'timedOut', 'unanswered'] as const

/** Formats a meeting's duration as the plug-in does, leaving out parts that are zero: "1小时05分". */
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

const now = () => formatDate(undefined, 'yyyy-mm-dd hh:MM:ss')

/** Handles the plug-in's events: saves records of calls and meetings, and opens pages. Other events are ignored. */
export async function handleListenNative({ key, data }: PluginEvent): Promise<void> {
  const user = useUser()
  const me = user.user?.id
  if (key === 'ACTION_CALL_SET_ROOM_TAG') {
    sendBufferTag(String(data))
  }
  else if (key === 'ACTION_START_ROOM_CALLING') {
    callSlot ??= acquireCallSlot()
  }
  else if (key === 'ACTION_CALL_FINISHED') {
    releaseCallSlot()
    const event = PAIR_CALL_EVENTS[data.state]
    if (event && me)
      await saveCallInChat({ event, direction: data.role === 0 ? 0 : 1, type: data.type === 0 ? 'voice' : 'video', callTime: formatCallDuration(toSeconds(data.duration)), userId: me, peerId: data.uid })
    await confirmInvitation()
  }
  else if (key === 'ACTION_ROOM_CALL_FINISHED') {
    releaseCallSlot()
    sendBufferTag('')
    const result = GROUP_CALL_RESULTS[data.state]
    await saveToCallHistory({ tag: data.tag, host: data.uid, people: parseMemberNamesById(data.member), isVideo: data.type === 11 }, result, result === 'hangup' ? formatCallDuration(toSeconds(data.duration)) : '')
    await confirmInvitation()
  }
  else if (key === 'ACTION_MEETING_FINISHED' || key === 'ACTION_MEETING_RING') {
    releaseCallSlot()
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
