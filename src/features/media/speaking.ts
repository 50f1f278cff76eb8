import { onScopeDispose, shallowReactive, watch } from 'vue'

/** What is quieter is the room, not a voice. */
const LOUD = 0.02
const LISTEN_MS = 100
/** The mark outlasts the pauses between words. */
const MARK_MS = 1000
const ASK_MS = 1000
/** As many samples as pass between two looks */
const SAMPLES = 4096

interface Ear {
  track: MediaStreamTrack
  source: MediaStreamAudioSourceNode
  meter: AnalyserNode
  heardAt: number
}

/** Who speaks at the moment, among the voices that are given by id. Ends with the page or scope that asks. */
export function useSpeaking<Id>(voices: () => Map<Id, MediaStreamTrack | undefined>): Set<Id> {
  const speaking = shallowReactive(new Set<Id>())
  const ears = new Map<Id, Ear>()
  const samples = new Float32Array(SAMPLES)
  let context: AudioContext | undefined
  let askedAt = -Infinity

  function listenTo(id: Id, track: MediaStreamTrack) {
    // The page stands still until a phone has opened its sound: not where nobody speaks.
    context ??= new AudioContext()
    const meter = context.createAnalyser()
    meter.fftSize = SAMPLES
    const source = context.createMediaStreamSource(new MediaStream([track]))
    source.connect(meter)
    ears.set(id, { track, source, meter, heardAt: 0 })
  }

  watch(voices, (now) => {
    for (const [id, ear] of ears) {
      if (now.get(id) !== ear.track) {
        ear.source.disconnect()
        ears.delete(id)
        speaking.delete(id)
      }
    }
    for (const [id, track] of now) {
      if (track && !ears.has(id))
        listenTo(id, track)
    }
  }, { immediate: true })

  const timer = setInterval(() => {
    const now = performance.now()
    // Before the first touch a page may not listen. Asking takes time, too.
    if (context?.state === 'suspended' && now - askedAt > ASK_MS) {
      askedAt = now
      context.resume().catch(() => {})
    }
    for (const [id, ear] of ears) {
      ear.meter.getFloatTimeDomainData(samples)
      if (samples.some(sample => sample >= LOUD))
        ear.heardAt = now
      if (now - ear.heardAt < MARK_MS && ear.heardAt)
        speaking.add(id)
      else
        speaking.delete(id)
    }
  }, LISTEN_MS)

  onScopeDispose(() => {
    clearInterval(timer)
    context?.close()
  })
  return speaking
}
