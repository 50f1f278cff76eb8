import type { CallEnd } from './callResult'
import type { CallOutcome } from './stateMachine'
import type { Id } from '@/common/ids'
import type { CallRow } from '@/data/types'
import type { SocketPacket } from '@/wire/packet'
import type { CallMemberMap } from '@/wire/webrtc'
import { sameId } from '@/common/ids'
import { tryParseJson } from '@/common/json'
import { serverNow } from '@/common/time/serverTime'
import { twoDigits } from '@/common/time/time'
import { removeDirectionMarks } from '@/common/untrusted'
import { siteinfo } from '@/config/siteinfo'
import { GetCurrentReply, isReply } from '@/data/chats/conversations'
import { parseMessageTitleJson } from '@/data/content/messageTitle'
import { findCallRoomTag, inserCall, updateCall } from '@/data/messages/calls'
import { GetMessageList } from '@/data/messages/history'
import { markPacketsHandled } from '@/data/messages/inbox'
import { assembleMessage } from '@/data/messages/messageRow'
import { insertMessage } from '@/data/messages/messages'
import { database } from '@/db/currentDatabase'
import { DatabaseFull } from '@/db/database'
import { emitAppEvent } from '@/frame/appEvents'
import { getItem, setItem } from '@/store/cache'
import { ACTION, packetDefinitionOf } from '@/wire/packets'
import { isKnownAsCustomerService } from '../chats/customerService'
import { handleRtcMessage } from './callResult'

/**
 * Saves the outcome of a one-to-one call as a message in the chat with the other person. `peerName` titles the chat if
 * that person isn't a contact.
 */
export async function saveCallInChat(end: CallEnd, peerName = '', db = database(), at = serverNow()): Promise<void> {
  // If the server hasn't answered yet whether the peer is customer service, the title of the chat's latest message
  // decides.
  const chat = peerName ? await GetCurrentReply(end.peerId, ACTION.message, db) : undefined
  const isService = isKnownAsCustomerService(Number(end.peerId)) || parseMessageTitleJson(chat?.title).userType === '1'
  const title = peerName && JSON.stringify({ name: peerName, userType: isService ? '1' : '3' })
  // The server's clock is only known to the second: makes sure that the call is sorted below the chat's last message.
  const { data: [last] } = await GetMessageList(end.peerId, ACTION.message, { limit: 1 }, db)
  const time = Math.max(at, (last?.timestamp ?? 0) + 1)
  const row = await assembleMessage({ ...handleRtcMessage(end, at), createTime: time, title }, end.direction === 0 ? 1 : 0, db)
  await insertMessage(row, db)
  await isReply(row, db)
  emitAppEvent('updateMessageList', { type: 'chat', id: Number(end.peerId) })
}

/** Values of the column `action` for group calls that weren't answered */
const MISSED_RECORD = '4'
const UNANSWERED_RECORD = '5'

/**
 * The outcome of a group call. 'timedOut' and 'unanswered' come from the call plug-in, whose user has already seen the
 * call: their records don't count as unread.
 */
type GroupCallResult = NonNullable<CallOutcome['result']> | 'timedOut' | 'unanswered'

/** The columns of a group call's record that depend on its result */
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

/**
 * Saves a group call in the call history, not in a chat. Updates an existing record: leaving and returning adds no
 * second one.
 */
export async function saveToCallHistory({ tag, host, people, isVideo }: GroupCallFacts, result?: GroupCallResult, callTime = '', db = database(), at = serverNow()): Promise<void> {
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
  const existing = await findCallRoomTag(tag, db)
  // A call that the user took part in stays "connected", even if a later invitation to it is missed.
  if (existing?.action === RESULTS.hangup.action && result !== 'hangup')
    return
  if (existing)
    await updateCall(existing.id, record, db)
  else
    await inserCall(record, db)
}

/** What is saved after a call: a message in the chat, or a group call's record in the call history */
export type CallRecordContent = { end: CallEnd, name: string } | { facts: GroupCallFacts, result: CallOutcome['result'], callTime: string }

interface PendingCallRecord {
  record: CallRecordContent
  /** When the call ended, in server time. Also identifies the record, so that saving it twice creates only one row. */
  at: number
  /**
   * The packet that announced the call. Marked as handled once the record is saved, so that the call doesn't count as
   * missed.
   */
  invitation?: SocketPacket
}

declare module '@/store/cache' {
  interface StoredValues {
    /** Records of ended calls that may not be in the database yet */
    [calls: `${Id}_CALL_NOTES`]: PendingCallRecord[]
  }
}

/** Saves the record of a one-to-one or group call in the database, and marks its invitation as handled. */
export async function saveCallAndMarkHandled({ record, at, invitation }: PendingCallRecord, db = database()): Promise<void> {
  if ('end' in record)
    await saveCallInChat(record.end, record.name, db, at)
  else
    await saveToCallHistory(record.facts, record.result, record.callTime, db, at)
  if (invitation)
    await markPacketsHandled([invitation])
}

/**
 * Keeps a call's record in the key-value storage, which is immediate: the app may be closed before the database has
 * saved it. Call `removePending` once it has.
 */
export function addPendingCallRecord(record: CallRecordContent, me: number, invitation?: SocketPacket) {
  const key = `${me}_CALL_NOTES` as const
  const pendingRecord: PendingCallRecord = { record, at: serverNow(), invitation }
  setItem(key, [...getItem(key) ?? [], pendingRecord])
  return { pendingRecord, removePending: () => removePendingRecord(pendingRecord, me) }
}

function removePendingRecord(pendingRecord: PendingCallRecord, me: number): void {
  const key = `${me}_CALL_NOTES` as const
  setItem(key, (getItem(key) ?? []).filter(({ at }) => at !== pendingRecord.at))
}

/** Runs when the app starts: saves the call records that the last run of the app couldn't get into the database. */
export async function savePendingCallRecords(): Promise<void> {
  const db = database()
  for (const pendingRecord of getItem(`${db.userId}_CALL_NOTES`) ?? []) {
    try {
      await saveCallAndMarkHandled(pendingRecord, db)
    }
    catch (error) {
      console.error('call record', error)
      // The database is full, or was closed because the user has signed out: keeps the remaining records.
      if (error instanceof DatabaseFull || db.closed)
        return
    }
    removePendingRecord(pendingRecord, db.userId)
  }
}

/**
 * Returns the tag of a group call from a packet's `extra`, which is either the tag alone or JSON that also says whether
 * the sender transmits sound and video.
 */
export const extractGroupCallTag = ({ extra }: SocketPacket): string => tryParseJson<{ tag?: string }>(extra)?.tag ?? String(extra ?? '')

const MISSED = 0

/** Whether the packet is an invitation to a call that can no longer be answered */
export const isMissedInvitation = ({ state }: SocketPacket): boolean => sameId(state, MISSED)

/**
 * Saves a missed group call in the call history. Ignores one-to-one calls, which are recorded as messages in the chat.
 */
export async function saveMissedCallIfGroup(packet: SocketPacket): Promise<void> {
  if (extractGroupCallTag(packet) && packetDefinitionOf(packet)?.later === 'missedGroupCall')
    await saveToCallHistory({ tag: extractGroupCallTag(packet), host: Number(packet.sender), people: parseMemberNamesById(packet.content), isVideo: packet.action === ACTION.groupVideoCall }, 'missed')
}

const STATUS_LABELS: Record<string, { text: string, tone: 'good' | 'bad' | 'plain' }> = {
  [ACTION.groupCallAccepted]: { text: '已接通', tone: 'good' },
  [ACTION.groupCallRefused]: { text: '已拒绝', tone: 'bad' },
  [ACTION.groupCallCancelled]: { text: '已取消', tone: 'plain' },
  [MISSED_RECORD]: { text: '未接听', tone: 'plain' },
  [UNANSWERED_RECORD]: { text: '未接听', tone: 'plain' },
}

export const callHistoryLabelOf = ({ action }: Pick<CallRow, 'action'>) => STATUS_LABELS[action]

export interface CallMember {
  id: number
  name: string
}

const MAX_NAME_LENGTH = 50

/** Parses the member names of a packet or record; skips invalid entries. */
export function parseMemberNamesById(text: unknown): CallMemberMap {
  const pairs = Object.entries(tryParseJson<CallMemberMap>(text) ?? {}).filter(([id]) => Number(id) > 0).slice(0, siteinfo.rtcGroupMemberLimit)
  return Object.fromEntries(pairs.map(([id, name]) => [id, typeof name === 'string' ? removeDirectionMarks(name).slice(0, MAX_NAME_LENGTH) : '']))
}

/**
 * Returns a call's members from its record. A group call's members are all who were invited, even if they never joined.
 */
export const callMembersOf = ({ memberList }: Pick<CallRow, 'memberList'>): CallMember[] => Object.entries(parseMemberNamesById(memberList)).map(([id, name]) => ({ id: Number(id), name }))

/**
 * Returns when a call began, and its duration as text such as "5分03秒". Records only have the time when the call ended,
 * so the start is computed.
 */
export function callStartAndDurationOf({ callTime, createTime }: Pick<CallRow, 'callTime' | 'createTime'>): { start: number, duration: string } {
  const [hours, minutes, seconds] = /^(\d+):(\d\d):(\d\d)$/.exec(callTime)?.slice(1).map(Number) ?? []
  if (seconds === undefined)
    return { start: createTime, duration: callTime || '0分0秒' }
  return {
    start: createTime - ((hours * 60 + minutes) * 60 + seconds) * 1000,
    duration: `${hours * 60 + minutes}分${twoDigits(seconds)}秒`,
  }
}
