import { grantOf, isPlayed, openMedia } from './permissions'

export type Facing = 'user' | 'environment'

export interface CaptureWish {
  /** Where voices are heard. Phones list these ways among their microphones, so they are chosen together with one. */
  sound?: 'speaker' | 'earpiece' | true
  picture?: { facing: Facing, width: number, height: number }
}

const SOUND = { echoCancellation: true, noiseSuppression: true, autoGainControl: true }
const WAYS = { speaker: /speakerphone/i, earpiece: /earpiece/i }
const FRAMES = 30

async function microphone(wish: CaptureWish['sound']): Promise<MediaTrackConstraints | false> {
  if (!wish)
    return false
  const devices = wish === true ? [] : await navigator.mediaDevices.enumerateDevices()
  const way = devices.find(({ kind, label }) => kind === 'audioinput' && WAYS[wish as 'speaker'].test(label))
  return way ? { ...SOUND, deviceId: { exact: way.deviceId } } : SOUND
}

async function mustBeAllowed(name: 'microphone' | 'camera'): Promise<void> {
  if (isPlayed(name) && ['refused', 'blocked'].includes(await grantOf(name)))
    throw new DOMException(name, 'NotAllowedError')
}

/** Opens microphone and camera in one go, so that the user is asked once. Rejects when one of them can't be had. */
export async function capture({ sound, picture }: CaptureWish): Promise<MediaStreamTrack[]> {
  if (sound)
    await mustBeAllowed('microphone')
  if (picture)
    await mustBeAllowed('camera')
  const stream = await openMedia({
    audio: await microphone(sound),
    video: picture ? { facingMode: picture.facing, width: { ideal: picture.width }, height: { ideal: picture.height }, frameRate: { ideal: FRAMES } } : false,
  })
  return stream.getTracks()
}

export const canCaptureScreen = (): boolean => 'getDisplayMedia' in (navigator.mediaDevices ?? {})

/** The user chooses what to show; rejects when the choice is cancelled. */
export async function captureScreen(): Promise<MediaStreamTrack> {
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: { frameRate: { ideal: FRAMES } } })
  return stream.getVideoTracks()[0]
}
