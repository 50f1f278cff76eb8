import { openMicrophoneOrCamera } from './permissions'

/** A running recording. Finishing and discarding both release the microphone. */
export interface Recorder {
  /** The current volume, from 0 to 1 */
  level: () => number
  /** Ends the recording and returns the sound. */
  finish: () => Promise<Blob>
  /** Ends the recording and drops the sound. */
  discard: () => void
}

/** Formats for recordings, the best first; only the first one plays on every device. */
const TYPES = ['audio/mp4;codecs=mp4a.40.2', 'audio/webm;codecs=opus', 'audio/mp4']

export const getSoundFileExtension = (sound: Blob): string => sound.type.includes('webm') ? '.webm' : '.m4a'

/** The signal level of loud speech, for which `level` returns 1 */
const MAX_LEVEL = 0.25

export async function startSoundRecording(): Promise<Recorder> {
  const stream = await openMicrophoneOrCamera({ audio: { echoCancellation: true, noiseSuppression: true } })
  const closeMicrophone = () => stream.getTracks().forEach(track => track.stop())
  try {
    return record(stream, closeMicrophone)
  }
  catch (error) {
    closeMicrophone()
    throw error
  }
}

function record(stream: MediaStream, closeMicrophone: () => void): Recorder {
  const recorder = new MediaRecorder(stream, { mimeType: TYPES.find(type => MediaRecorder.isTypeSupported(type)) })
  const parts: Blob[] = []
  recorder.ondataavailable = ({ data }) => parts.push(data)
  recorder.start()

  const context = new AudioContext()
  const meter = context.createAnalyser()
  context.createMediaStreamSource(stream).connect(meter)
  const wave = new Float32Array(meter.fftSize)

  function release() {
    closeMicrophone()
    if (context.state !== 'closed')
      context.close()
  }

  return {
    level() {
      meter.getFloatTimeDomainData(wave)
      const power = wave.reduce((sum, value) => sum + value * value, 0) / wave.length
      return Math.min(1, Math.sqrt(power) / MAX_LEVEL)
    },
    finish: () => new Promise((resolve, reject) => {
      recorder.onstop = () => resolve(new Blob(parts, { type: recorder.mimeType }))
      recorder.onerror = () => reject(new Error('recording failed'))
      if (recorder.state === 'inactive')
        recorder.onstop(new Event('stop'))
      else
        recorder.stop()
      release()
    }),
    discard() {
      if (recorder.state !== 'inactive')
        recorder.stop()
      release()
    },
  }
}
