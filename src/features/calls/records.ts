import type { CallEnd } from './callResult'
import type { End } from './machine'
import type { Id } from '@/common/ids'
import type { CallRow } from '@/data/types'
import type { SocketPacket } from '@/wire/packet'
import type { CallMemberMap } from '@/wire/webrtc'
import { plainName } from '@/common/foreign'
import { sameId } from '@/common/ids'
import { readJson } from '@/common/json'
import { serverNow } from '@/common/time/serverTime'
import { twoDigits } from '@/common/time/time'
import { siteinfo } from '@/config/siteinfo'
import { isReply } from '@/data/chats/conversations'
import { findCallRoomTag, inserCall, updateCall } from '@/data/messages/calls'
import { GetMessageList } from '@/data/messages/history'
import { markHandled } from '@/data/messages/inbox'
import { assembleMessage } from '@/data/messages/messageRow'
import { insertMessage } from '@/data/messages/messages'
import { DatabaseFull } from '@/db/engine'
import { database } from '@/db/session'
import { raise } from '@/frame/news'
import { getItem, setItem } from '@/store/cache'
import { ACTION, kindOf } from '@/wire/packets'
import { isCustomerService } from '../chats/customerService'
import { handleRtcMessage } from './callResult'

/** How a call between two ended, as a line of their chat. Where the other one isn't known here, that line names the chat. */
export async function keepInChat(end: CallEnd, peerName = '', db = database(), at = serverNow()): Promise<void> {
  const title = peerName && JSON.stringify({ name: peerName, userType: isCustomerService(Number(end.peerId)) ? '1' : '3' })
  // Servers tell whole seconds: a call that has just ended never stands above what came before it.
  const { data: [last] } = await GetMessageList(end.peerId, ACTION.message, { limit: 1 }, db)
  const time = Math.max(at, (last?.timestamp ?? 0) + 1)
  const row = await assembleMessage({ ...handleRtcMessage(end, at), createTime: time, title }, end.direction === 0 ? 1 : 0, db)
  await insertMessage(row, db)
  await isReply(row, db)
  raise('updateMessageList', { type: 'chat', id: Number(end.peerId) })
}

/** Records of calls that nobody took carry numbers of their own. */
const MISSED_RECORD = '4'
const UNANSWERED_RECORD = '5'

/** How a group call ended. The last two are what the phone's call plug-in tells: its user has seen the call on its own screen. */
type GroupCallResult = NonNullable<End['result']> | 'timedOut' | 'unanswered'

/** What a group call leaves behind */
const RESULTS: Record<GroupCallResult, Pick<CallRow, 'action' | 'content' | 'unread'>> = {
  hangup: { action: ACTION.groupCallAccepted, content: '已接通', unread: 0 },
  rejectCall: { action: ACTION.groupCallRefused, content: '已拒绝', unread: 0 },
  cancelCall: { action: ACTION.groupCallCancelled, content: '已取消', unread: 1 },
  busyCall: { action: ACTION.groupCallCancelled, content: '已取消', unread: 1 },
  missed: { action: MISSED_RECORD, content: '未接通', unread: 1 },
  timedOut: { action: MISSED_RECORD, content: '未接听', unread: 0 },
  unanswered: { action: UNANSWERED_RECORD, content: '未接听', unread: 0 },
}
const UNKNOWN = { action: '', content: '', unread: 0 }

export interface GroupCallFacts {
  tag: string
  host: number
  people: CallMemberMap
  isVideo: boolean
}

/** One call is one record, also for who left it and came back. */
export async function keepRecord({ tag, host, people, isVideo }: GroupCallFacts, result?: GroupCallResult, callTime = '', db = database(), at = serverNow()): Promise<void> {
  const record = {
    ...result ? RESULTS[result] : UNKNOWN,
    sender: host,
    receiver: db.userId,
    memberList: JSON.stringify(people),
    video: Number(isVideo),
    audio: Number(!isVideo),
    format: 0,
    extra: tag,
    callTime,
    createTime: at,
  }
  const known = await findCallRoomTag(tag, db)
  // A call that the user took part in stays "connected", even if a later invitation to it is missed.
  if (known?.action === RESULTS.hangup.action && result !== 'hangup')
    return
  if (known)
    await updateCall(known.id, record, db)
  else
    await inserCall(record, db)
}

/** What a call leaves behind: a line in the chat of the two, or a record among those of several */
export type CallRecord = { end: CallEnd, name: string } | { facts: GroupCallFacts, result: End['result'], callTime: string }

interface Note {
  record: CallRecord
  /** Whatever is written twice has the same time, and stays one line. */
  at: number
  /** What told of the call: whoever has the record has missed nothing. */
  invitation?: SocketPacket
}

declare module '@/store/cache' {
  interface Stored {
    /** Of calls that had just ended */
    [calls: `${Id}_CALL_NOTES`]: Note[]
  }
}

export async function keepCall({ record, at, invitation }: Note, db = database()): Promise<void> {
  if ('end' in record)
    await keepInChat(record.end, record.name, db, at)
  else
    await keepRecord(record.facts, record.result, record.callTime, db, at)
  if (invitation)
    await markHandled([invitation])
}

/** Notes a record down at once, for writing it into the store takes longer than an app may have. */
export function noteCall(record: CallRecord, me: number, invitation?: SocketPacket) {
  const place = `${me}_CALL_NOTES` as const
  const note: Note = { record, at: serverNow(), invitation }
  setItem(place, [...getItem(place) ?? [], note])
  return { note, forget: () => forget(note, me) }
}

function forget(note: Note, me: number): void {
  const place = `${me}_CALL_NOTES` as const
  setItem(place, (getItem(place) ?? []).filter(({ at }) => at !== note.at))
}

/** Writes what the last run of the app had no time for. */
export async function keepNotedCalls(): Promise<void> {
  const db = database()
  for (const note of getItem(`${db.userId}_CALL_NOTES`) ?? []) {
    try {
      await keepCall(note, db)
    }
    catch (error) {
      console.error('call record', error)
      // There may be room at the next start.
      if (error instanceof DatabaseFull)
        return
    }
    forget(note, db.userId)
  }
}

/** The tag stands alone in `extra`, or beside what the offering device has. */
export const tagOf = ({ extra }: SocketPacket): string => readJson<{ tag?: string }>(extra)?.tag ?? String(extra ?? '')

const MISSED = 0

/** Nobody can take the invitation any more. */
export const isMissed = ({ state }: SocketPacket): boolean => sameId(state, MISSED)

/** What one person missed stands in the chat; the calls of several have a list of their own. */
export async function keepMissed(packet: SocketPacket): Promise<void> {
  if (tagOf(packet) && kindOf(packet)?.later === 'missedGroupCall')
    await keepRecord({ tag: tagOf(packet), host: Number(packet.sender), people: readNames(packet.content), isVideo: packet.action === ACTION.groupVideoCall }, 'missed')
}

const STATUS: Record<string, { text: string, tone: 'good' | 'bad' | 'plain' }> = {
  [ACTION.groupCallAccepted]: { text: '已接通', tone: 'good' },
  [ACTION.groupCallRefused]: { text: '已拒绝', tone: 'bad' },
  [ACTION.groupCallCancelled]: { text: '已取消', tone: 'plain' },
  [MISSED_RECORD]: { text: '未接听', tone: 'plain' },
  [UNANSWERED_RECORD]: { text: '未接听', tone: 'plain' },
}

export const statusOf = ({ action }: Pick<CallRow, 'action'>) => STATUS[action]

export interface Attendee {
  id: number
  name: string
}

const LONGEST_NAME = 50

/** The names in a packet or a record, as far as they are names */
export function readNames(text: unknown): CallMemberMap {
  const pairs = Object.entries(readJson<CallMemberMap>(text) ?? {}).filter(([id]) => Number(id) > 0).slice(0, siteinfo.rtcGroupMemberLimit)
  return Object.fromEntries(pairs.map(([id, name]) => [id, typeof name === 'string' ? plainName(name).slice(0, LONGEST_NAME) : '']))
}

export const peopleOf = ({ memberList }: Pick<CallRow, 'memberList'>): CallMemberMap => readNames(memberList)
export const attendeesOf = (row: Pick<CallRow, 'memberList'>): Attendee[] => Object.entries(peopleOf(row)).map(([id, name]) => ({ id: Number(id), name }))

/** When a call began, and how long it was. Its record was written when it ended. */
export function spanOf({ callTime, createTime }: Pick<CallRow, 'callTime' | 'createTime'>): { begin: number, length: string } {
  const [hours, minutes, seconds] = /^(\d+):(\d\d):(\d\d)$/.exec(callTime)?.slice(1).map(Number) ?? []
  if (seconds === undefined)
    return { begin: createTime, length: callTime || '0分0秒' }
  return {
    begin: createTime - ((hours * 60 + minutes) * 60 + seconds) * 1000,
    length: `${hours * 60 + minutes}分${twoDigits(seconds)}秒`,
  }
}
