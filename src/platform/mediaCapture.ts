import { getPermissionState, isPermissionSimulated, openMicrophoneOrCamera } from './permissions'

export type CameraFacing = 'user' | 'environment'

export interface CaptureOptions {
  /**
   * Opens the microphone. "speaker" and "earpiece" also select where sound is played: phones list a microphone for
   * each.
   */
  sound?: 'speaker' | 'earpiece' | true
  picture?: { facing: CameraFacing, width: number, height: number }
}

const AUDIO_OPTIONS = { echoCancellation: true, noiseSuppression: true, autoGainControl: true }
const OUTPUT_LABELS = { speaker: /speakerphone/i, earpiece: /earpiece/i }
const FRAMES_PER_SECOND = 30

async function getMicrophoneConstraints(output: CaptureOptions['sound']): Promise<MediaTrackConstraints | false> {
  if (!output)
    return false
  const devices = output === true ? [] : await navigator.mediaDevices.enumerateDevices()
  const device = devices.find(({ kind, label }) => kind === 'audioinput' && OUTPUT_LABELS[output as 'speaker'].test(label))
  return device ? { ...AUDIO_OPTIONS, deviceId: { exact: device.deviceId } } : AUDIO_OPTIONS
}

async function ensurePermission(name: 'microphone' | 'camera'): Promise<void> {
  if (isPermissionSimulated(name) && ['refused', 'blocked'].includes(await getPermissionState(name)))
    throw new DOMException(name, 'NotAllowedError')
}

/**
 * Opens microphone and camera together, so that the user is asked only once, and returns their tracks. Rejects if
 * either isn't available.
 */
export async function captureMicrophoneAndCamera({ sound, picture }: CaptureOptions): Promise<MediaStreamTrack[]> {
  if (sound)
    await ensurePermission('microphone')
  if (picture)
    await ensurePermission('camera')
  const stream = await openMicrophoneOrCamera({
    audio: await getMicrophoneConstraints(sound),
    video: picture ? { facingMode: picture.facing, width: { ideal: picture.width }, height: { ideal: picture.height }, frameRate: { ideal: FRAMES_PER_SECOND } } : false,
  })
  return stream.getTracks()
}

export const canCaptureScreen = (): boolean => 'getDisplayMedia' in (navigator.mediaDevices ?? {})

/** Lets the user choose a screen or window to share and returns its video track. Rejects if the user cancels. */
export async function captureScreenTrack(): Promise<MediaStreamTrack> {
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: { frameRate: { ideal: FRAMES_PER_SECOND } } })
  return stream.getVideoTracks()[0]
}
