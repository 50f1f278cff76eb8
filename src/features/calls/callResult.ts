import type { Id } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { ACTION } from '@/wire/packets'

/** How a one-to-one call ended, and what the chat says of it to the one who ended it and to the other. */
const RESULTS = {
  hangup: { action: ACTION.callHungUp, texts: ['通话结束', '通话结束'] },
  rejectCall: { action: ACTION.callRefused, texts: ['已拒绝', '对方已拒绝'] },
  cancelCall: { action: ACTION.callCancelled, texts: ['已取消', '对方已取消'] },
  busyCall: { action: ACTION.callBusy, texts: ['对方正忙', '对方正忙'] },
  noAnswer: { action: ACTION.callCancelled, texts: ['未接听', '未接听'] },
}

export interface CallEnd {
  event: keyof typeof RESULTS
  /** 0: the outcome came from the user's side, 1: from the other's */
  direction: 0 | 1
  /** "voice" or "video" for the caller, "voiced" or "videod" for the one who was called */
  type: string
  /** How long they talked, as the call page tells it */
  callTime?: string
  userId: Id
  peerId: Id
}

/** The message that records the end of a call in the chat of the two. */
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
