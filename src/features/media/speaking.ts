import { onScopeDispose, shallowReactive, watch } from 'vue'

/** Quieter sound counts as background noise. */
const MIN_VOICE_LEVEL = 0.02
const CHECK_INTERVAL_MS = 100
/** Somebody counts as speaking for this long after the last sound, which bridges pauses between words. */
const SILENCE_TOLERANCE_MS = 1000
const RESUME_INTERVAL_MS = 1000
/** About as many samples as are played between two checks */
const SAMPLES = 4096

interface VoiceMeter {
  track: MediaStreamTrack
  source: MediaStreamAudioSourceNode
  meter: AnalyserNode
  lastSoundAt: number
}

/** Returns the ids of the people who are speaking right now. Runs until the calling scope ends. */
export function useSpeaking<Id>(voices: () => Map<Id, MediaStreamTrack | undefined>): Set<Id> {
  const speaking = shallowReactive(new Set<Id>())
  const meters = new Map<Id, VoiceMeter>()
  const samples = new Float32Array(SAMPLES)
  let context: AudioContext | undefined
  let resumedAt = -Infinity

  function addMeter(id: Id, track: MediaStreamTrack) {
    // Created only when there is somebody to listen to: opening audio blocks the page for a moment on phones.
    context ??= new AudioContext()
    const meter = context.createAnalyser()
    meter.fftSize = SAMPLES
    const source = context.createMediaStreamSource(new MediaStream([track]))
    source.connect(meter)
    meters.set(id, { track, source, meter, lastSoundAt: 0 })
  }

  watch(voices, (now) => {
    for (const [id, ear] of meters) {
      if (now.get(id) !== ear.track) {
        ear.source.disconnect()
        meters.delete(id)
        speaking.delete(id)
      }
    }
    for (const [id, track] of now) {
      if (track && !meters.has(id))
        addMeter(id, track)
    }
  }, { immediate: true })

  const timer = setInterval(() => {
    const now = performance.now()
    // Browsers suspend audio until the first touch. Resuming takes time, so it isn't tried at every check.
    if (context?.state === 'suspended' && now - resumedAt > RESUME_INTERVAL_MS) {
      resumedAt = now
      context.resume().catch(() => {})
    }
    for (const [id, ear] of meters) {
      ear.meter.getFloatTimeDomainData(samples)
      if (samples.some(sample => sample >= MIN_VOICE_LEVEL))
        ear.lastSoundAt = now
      if (now - ear.lastSoundAt < SILENCE_TOLERANCE_MS && ear.lastSoundAt)
        speaking.add(id)
      else
        speaking.delete(id)
    }
  }, CHECK_INTERVAL_MS)

  onScopeDispose(() => {
    clearInterval(timer)
    context?.close()
  })
  return speaking
}
