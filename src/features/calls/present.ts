import type { Call } from './call'
import { shallowRef, watch } from 'vue'
import { sounds } from '@/frame/core'
import { raise } from '@/frame/news'
import { dropQuestions } from '@/frame/overlays'
import { navigate } from '@/frame/stack/stack'
import { sendBufferTag } from '@/messaging/line/connection'
import { whenClosing } from '@/platform/life'
import { createPlayer } from '@/platform/player'
import { state } from '@/session/state'
import { useUser } from '@/store/user'
import { takeLine } from '../media/line'
import { GroupCall } from './group'
import { PairCall } from './pair'

/** The one call that this device rings for or takes part in */
export const present = shallowRef<Call>()

const player = createPlayer({ playing() {}, ended() {}, failed() {} })

function ringWhile(call: Call): void {
  const { step } = call.state
  raise(step === 'ringing' || step === 'calling' ? 'callVideoPop' : 'stopMusicPop')
  if (step === 'answering')
    player.play(sounds.msg)
}

const UNANSWERED = ['opening', 'inviting', 'calling', 'ringing']

/** A call between two that comes in stands above every page. */
function announce(call: Call): void {
  const isShown = call.state.step === 'ringing' && call instanceof PairCall
  useUser().specia = isShown ? { type: call.kind, id: call.peer.id, show: true } : { show: false }
}

/** From now on this call has the line, until it ends. */
export function begin(call: Call): void {
  const line = takeLine(call instanceof PairCall ? call.peer.id : undefined)
  present.value = call
  if (call instanceof GroupCall)
    sendBufferTag(call.tag)
  const unfollow = watch(() => call.state.step, (step) => {
    ringWhile(call)
    announce(call)
    if (step) {
      if (call instanceof PairCall && !UNANSWERED.includes(step))
        line?.connect()
      return
    }
    line?.release()
    queueMicrotask(() => unfollow())
    const { by, say } = call.state.end ?? {}
    if (by === 0 && !say)
      player.play(sounds.close)
    if (call instanceof GroupCall)
      sendBufferTag('')
    present.value = undefined
  }, { immediate: true, flush: 'sync' })
}

const pageOf = (call: Call) => {
  const kind = call.isCaller ? call.kind : `${call.kind}d`
  return call instanceof PairCall ? `/pages/rtc/index?type=${kind}&id=${call.peer.id}` : `/pages/rtc/group?type=${call.isCaller ? `${call.kind}s` : `${call.kind}ds`}`
}

/** A call that nobody can see would be worse than none. */
export function openCallPage(call: Call, method: 'navigateTo' | 'redirectTo' = 'navigateTo'): void {
  if (navigate(method, pageOf(call)))
    dropQuestions()
  else
    call.leave()
}

// Whoever reloads the page has left the call. What only rings may still be answered, on another device too.
whenClosing(() => present.value?.state.step !== 'ringing' && present.value?.leave())
watch(() => state.phase, phase => phase === 'out' && present.value?.leave())
