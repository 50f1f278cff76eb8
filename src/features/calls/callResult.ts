import type { Id } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { ACTION } from '@/wire/packets'

/** Outcomes of a one-to-one call, with the chat's text for the side that caused it and for the other side */
const RESULTS = {
  hangup: { action: ACTION.callHungUp, texts: ['通话结束', '通话结束'] },
  rejectCall: { action: ACTION.callRefused, texts: ['已拒绝', '对方已拒绝'] },
  cancelCall: { action: ACTION.callCancelled, texts: ['已取消', '对方已取消'] },
  busyCall: { action: ACTION.callBusy, texts: ['对方正忙', '对方正忙'] },
  noAnswer: { action: ACTION.callCancelled, texts: ['未接听', '未接听'] },
}

export interface CallEnd {
  event: keyof typeof RESULTS
  /** The side that the chat names as the cause of the call's end. 0: the user, 1: the other person */
  direction: 0 | 1
  /** The kind of call: "voice" or "video". If the user was called, it may also be "voiced" or "videod". */
  type: string
  /** Duration of the conversation, such as "00:01:05" */
  callTime?: string
  userId: Id
  peerId: Id
}

/** Creates the chat message that records the end of a one-to-one call. */
export function handleRtcMessage({ event, direction, type, callTime = '', userId, peerId }: CallEnd, now = serverNow()) {
  const { action, texts } = RESULTS[event]
  return {
    id: now,
    sender: direction === 0 ? userId : peerId,
    receiver: direction === 0 ? peerId : userId,
    action,
    content: JSON.stringify({ text: texts[direction], type }),
    callTime: event === 'hangup' ? callTime : '',
    extra: '',
    format: 0,
    loading: 0 as const,
    fail: 0 as const,
    unread: 0 as const,
    isLocal: 1 as const,
    createTime: now,
  }
}
