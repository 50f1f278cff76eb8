import type { Call } from './call'
import { shallowRef, watch } from 'vue'
import { sounds } from '@/frame/core'
import { raise } from '@/frame/news'
import { dropQuestions } from '@/frame/overlays'
import { navigate } from '@/frame/stack'
import { sendBufferTag } from '@/messaging/connection'
import { whenClosing } from '@/platform/life'
import { createPlayer } from '@/platform/player'
import { state } from '@/session/state'
import { NO_CALL, useUser } from '@/store/user'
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

/** Other features see by the store that the line is taken, and by whom. */
function show(call: Call): void {
  const user = useUser()
  const { step } = call.state
  const isPair = call instanceof PairCall
  user.onLine = !step ? false : !isPair || ['opening', 'calling', 'ringing'].includes(step) ? true : 2
  user.callId = step && isPair ? call.peer.id : NO_CALL
  user.specia = step === 'ringing' && isPair ? { type: call.kind, id: call.peer.id, show: true } : { show: false }
}

/** From now on this call has the line, until it ends. */
export function takeLine(call: Call): void {
  present.value = call
  if (call instanceof GroupCall)
    sendBufferTag(call.tag)
  const unfollow = watch(() => call.state.step, (step) => {
    ringWhile(call)
    show(call)
    if (step)
      return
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
