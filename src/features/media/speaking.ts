import { onScopeDispose, shallowReactive, watch } from 'vue'

/** Sound quieter than this counts as background noise, not as speech. */
const MIN_VOICE_LEVEL = 0.02
const CHECK_INTERVAL_MS = 100
/** Somebody counts as speaking for this long after the last sound, which bridges pauses between words. */
const SILENCE_TOLERANCE_MS = 1000
const RESUME_INTERVAL_MS = 1000
/** How many sound samples each check examines: about as many as are played between two checks */
const SAMPLES = 4096

interface VoiceMeter {
  track: MediaStreamTrack
  source: MediaStreamAudioSourceNode
  meter: AnalyserNode
  lastSoundAt: number
}

/** Returns the ids of the people who are speaking right now, as a reactive set. Runs until the calling scope ends. */
export function useSpeakingParticipants<Id>(voices: () => Map<Id, MediaStreamTrack | undefined>): Set<Id> {
  const speaking = shallowReactive(new Set<Id>())
  const meters = new Map<Id, VoiceMeter>()
  const samples = new Float32Array(SAMPLES)
  let context: AudioContext | undefined
  let lastResumeAt = -Infinity

  function addMeter(id: Id, track: MediaStreamTrack) {
    // Creates the `AudioContext` only when there is a voice to measure, because that blocks phones for a moment.
    context ??= new AudioContext()
    const meter = context.createAnalyser()
    meter.fftSize = SAMPLES
    const source = context.createMediaStreamSource(new MediaStream([track]))
    source.connect(meter)
    meters.set(id, { track, source, meter, lastSoundAt: 0 })
  }

  watch(voices, (now) => {
    for (const [id, voiceMeter] of meters) {
      if (now.get(id) !== voiceMeter.track) {
        voiceMeter.source.disconnect()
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
    if (context?.state === 'suspended' && now - lastResumeAt > RESUME_INTERVAL_MS) {
      lastResumeAt = now
      context.resume().catch(() => {})
    }
    for (const [id, voiceMeter] of meters) {
      voiceMeter.meter.getFloatTimeDomainData(samples)
      if (samples.some(sample => sample >= MIN_VOICE_LEVEL))
        voiceMeter.lastSoundAt = now
      if (now - voiceMeter.lastSoundAt < SILENCE_TOLERANCE_MS && voiceMeter.lastSoundAt)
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
