import { openMedia } from './permissions'

/** A recording of the microphone. The microphone is let go on every way out. */
export interface Recorder {
  /** Loudness at this moment, 0 to 1 */
  level: () => number
  /** Ends it and gives the sound. */
  finish: () => Promise<Blob>
  /** Ends it; nothing stays. */
  discard: () => void
}

/** In the order of preference: only the first kind plays on every phone and in every browser. */
const TYPES = ['audio/mp4;codecs=mp4a.40.2', 'audio/webm;codecs=opus', 'audio/mp4']

export const soundExtension = (sound: Blob): string => sound.type.includes('webm') ? '.webm' : '.m4a'

/** Loud speech fills the scale. */
const LOUD = 0.25

export async function startRecording(): Promise<Recorder> {
  const stream = await openMedia({ audio: { echoCancellation: true, noiseSuppression: true } })
  const close = () => stream.getTracks().forEach(track => track.stop())
  try {
    return record(stream, close)
  }
  catch (error) {
    close()
    throw error
  }
}

function record(stream: MediaStream, close: () => void): Recorder {
  const recorder = new MediaRecorder(stream, { mimeType: TYPES.find(type => MediaRecorder.isTypeSupported(type)) })
  const parts: Blob[] = []
  recorder.ondataavailable = ({ data }) => parts.push(data)
  recorder.start()

  const context = new AudioContext()
  const meter = context.createAnalyser()
  context.createMediaStreamSource(stream).connect(meter)
  const wave = new Float32Array(meter.fftSize)

  function letGo() {
    close()
    if (context.state !== 'closed')
      context.close()
  }

  return {
    level() {
      meter.getFloatTimeDomainData(wave)
      const power = wave.reduce((sum, value) => sum + value * value, 0) / wave.length
      return Math.min(1, Math.sqrt(power) / LOUD)
    },
    finish: () => new Promise((resolve, reject) => {
      recorder.onstop = () => resolve(new Blob(parts, { type: recorder.mimeType }))
      recorder.onerror = () => reject(new Error('recording failed'))
      if (recorder.state === 'inactive')
        recorder.onstop(new Event('stop'))
      else
        recorder.stop()
      letGo()
    }),
    discard() {
      if (recorder.state !== 'inactive')
        recorder.stop()
      letGo()
    },
  }
}
