import { getPermissionState, isPermissionSimulated, openMicrophoneOrCamera } from './permissions'

export type CameraFacing = 'user' | 'environment'

export interface CaptureOptions {
  /** The audio output. Phones offer it as different microphones, so both are selected together. */
  sound?: 'speaker' | 'earpiece' | true
  picture?: { facing: CameraFacing, width: number, height: number }
}

const AUDIO_OPTIONS = { echoCancellation: true, noiseSuppression: true, autoGainControl: true }
const OUTPUT_LABELS = { speaker: /speakerphone/i, earpiece: /earpiece/i }
const FRAMES_PER_SECOND = 30

async function microphoneConstraints(wish: CaptureOptions['sound']): Promise<MediaTrackConstraints | false> {
  if (!wish)
    return false
  const devices = wish === true ? [] : await navigator.mediaDevices.enumerateDevices()
  const device = devices.find(({ kind, label }) => kind === 'audioinput' && OUTPUT_LABELS[wish as 'speaker'].test(label))
  return device ? { ...AUDIO_OPTIONS, deviceId: { exact: device.deviceId } } : AUDIO_OPTIONS
}

async function ensurePermission(name: 'microphone' | 'camera'): Promise<void> {
  if (isPermissionSimulated(name) && ['refused', 'blocked'].includes(await getPermissionState(name)))
    throw new DOMException(name, 'NotAllowedError')
}

/** Opens microphone and camera together, so that the user is asked only once. Rejects if one isn't available. */
export async function captureMedia({ sound, picture }: CaptureOptions): Promise<MediaStreamTrack[]> {
  if (sound)
    await ensurePermission('microphone')
  if (picture)
    await ensurePermission('camera')
  const stream = await openMicrophoneOrCamera({
    audio: await microphoneConstraints(sound),
    video: picture ? { facingMode: picture.facing, width: { ideal: picture.width }, height: { ideal: picture.height }, frameRate: { ideal: FRAMES_PER_SECOND } } : false,
  })
  return stream.getTracks()
}

export const canCaptureScreen = (): boolean => 'getDisplayMedia' in (navigator.mediaDevices ?? {})

/** Lets the user choose a screen or window to share. Rejects if cancelled. */
export async function captureScreen(): Promise<MediaStreamTrack> {
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: { frameRate: { ideal: FRAMES_PER_SECOND } } })
  return stream.getVideoTracks()[0]
}
