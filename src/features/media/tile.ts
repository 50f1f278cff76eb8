import type { DisplayableVideo } from './displayableVideo'
import type { OwnMedia } from './ownMedia'
import type { DeviceState } from './peer'

/** One participant's tile in a call or meeting */
export interface CallTile {
  id: number
  name: string
  sound?: MediaStreamTrack
  picture?: DisplayableVideo
  mirrored?: boolean
  /** Whether the picture must not be cropped, because it's a shared screen */
  whole?: boolean
  /** Whether this person's phone is still ringing, or they are joining */
  isWaiting?: boolean
  /** The displayed reason why this person isn't in the call, for example that they refused */
  status?: string
  isMicrophoneOn?: boolean
  /** Whether the camera icon is shown as on; undefined shows no icon. */
  isCameraOn?: boolean
}

interface ReceivedMedia {
  sound?: MediaStreamTrack
  picture?: DisplayableVideo
  devices?: DeviceState
}

/**
 * Creates the tile of another participant. Leaves out the picture while the camera is off and no screen is shared,
 * because the last frame may remain.
 */
export function createParticipantTile(id: number, name: string, { sound, picture, devices }: ReceivedMedia = {}): CallTile {
  const isSeen = devices?.isCameraOn || devices?.isSharing
  return { id, name, sound, picture: isSeen ? picture : undefined, whole: devices?.isSharing, isMicrophoneOn: !!devices?.isMicrophoneOn }
}

export const isOwnMicrophoneAudible = ({ isMicrophoneOn, isSilenced }: OwnMedia): boolean => isMicrophoneOn && !isSilenced

export function createOwnTile({ id, name }: { id: number, name: string }, own: OwnMedia): CallTile {
  const isMicrophoneOn = isOwnMicrophoneAudible(own)
  return {
    id,
    name: `我 · ${name}`,
    sound: isMicrophoneOn ? own.sound : undefined,
    picture: own.picture,
    mirrored: own.facing === 'user' && !own.isSharing,
    whole: own.isSharing,
    isMicrophoneOn,
  }
}
