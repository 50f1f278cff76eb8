import type { Call } from './call'
import { shallowRef, watch } from 'vue'
import { emitAppEvent } from '@/frame/appEvents'
import { sounds } from '@/frame/core'
import { navigate, topPage } from '@/frame/stack/stack'
import { sendBufferTag } from '@/messaging/connection/connection'
import { onAppUnload } from '@/platform/appLifecycle'
import { createAudioPlayer } from '@/platform/player'
import { sessionState } from '@/session/sessionState'
import { useUser } from '@/store/user'
import { acquireCallSlot } from '../media/callSlot'
import { GroupCall } from './groupCall'
import { PairCall } from './pairCall'

/** The call in which this device rings or takes part; at most one at a time */
export const currentCall = shallowRef<Call>()

const player = createAudioPlayer({ playing() {}, ended() {}, failed() {} })

function updateRingtone(call: Call): void {
  const { step } = call.state
  emitAppEvent(step === 'ringing' || step === 'calling' ? 'callVideoPop' : 'stopMusicPop')
  if (step === 'answering')
    player.play(sounds.msg)
}

const UNANSWERED_STEPS = ['opening', 'inviting', 'calling', 'ringing']

/** Shows a popup above all pages while an incoming one-to-one call rings, and hides it afterwards. */
function updateIncomingCallPopup(call: Call): void {
  const isShown = call.state.step === 'ringing' && call instanceof PairCall
  useUser().specia = isShown ? { type: call.kind, id: call.peer.id, show: true } : { show: false }
}

/**
 * Makes a call the current one until it ends: acquires the call slot, plays the ringtone, and shows the popup for an
 * incoming one-to-one call.
 */
export function setCurrentCallUntilEnded(call: Call): void {
  const callSlot = acquireCallSlot(call instanceof PairCall ? call.peer.id : undefined)
  currentCall.value = call
  if (call instanceof GroupCall)
    sendBufferTag(call.tag)
  const stopWatching = watch(() => call.state.step, (step) => {
    updateRingtone(call)
    updateIncomingCallPopup(call)
    if (step) {
      if (call instanceof PairCall && !UNANSWERED_STEPS.includes(step))
        callSlot?.markAnswered()
      return
    }
    callSlot?.release()
    queueMicrotask(() => stopWatching())
    const { by, message: endMessage } = call.state.end ?? {}
    if (by === 0 && !endMessage)
      player.play(sounds.close)
    if (call instanceof GroupCall)
      sendBufferTag('')
    currentCall.value = undefined
  }, { immediate: true, flush: 'sync' })
}

const callPageUrl = (call: Call) => {
  const kind = call.isCaller ? call.kind : `${call.kind}d`
  return call instanceof PairCall ? `/pages/rtc/index?type=${kind}&id=${call.peer.id}` : `/pages/rtc/group?type=${call.isCaller ? `${call.kind}s` : `${call.kind}ds`}`
}

/**
 * Opens the page of a call. Ends the call if the page can't open, and when it closes, because the call would otherwise
 * continue invisibly. The page's component ends the call, too, but may have failed to load.
 */
export function openCallPage(call: Call, method: 'navigateTo' | 'redirectTo' = 'navigateTo'): void {
  if (!navigate(method, callPageUrl(call)))
    return call.leave()
  topPage()!.hooks.unload.add(() => call.leave())
}

// Reloading the app ends a call, except one that still rings: it can be answered afterwards, or on another device.
onAppUnload(() => currentCall.value?.state.step !== 'ringing' && currentCall.value?.leave())
watch(() => sessionState.phase, phase => phase === 'out' && currentCall.value?.leave())
