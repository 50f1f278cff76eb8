import type { OwnMedia } from './ownMedia'
import type { DeviceState } from './peer'
import type { DisplayableVideo } from './picture'

/** One participant's tile in a call or meeting */
export interface CallTile {
  id: number
  name: string
  sound?: MediaStreamTrack
  picture?: DisplayableVideo
  mirrored?: boolean
  /** A shared screen, which must not be cropped */
  whole?: boolean
  /** Still ringing, or joining */
  isWaiting?: boolean
  /** Why this person isn't in the call */
  status?: string
  isMicrophoneOn?: boolean
  /** Undefined shows no camera icon. */
  isCameraOn?: boolean
}

interface ReceivedMedia {
  sound?: MediaStreamTrack
  picture?: DisplayableVideo
  devices?: DeviceState
}

/** Creates the tile of another participant. Hides the picture while the camera is off, because the last frame may remain. */
export function createParticipantTile(id: number, name: string, { sound, picture, devices }: ReceivedMedia = {}): CallTile {
  const isSeen = devices?.isCameraOn || devices?.isSharing
  return { id, name, sound, picture: isSeen ? picture : undefined, whole: devices?.isSharing, isMicrophoneOn: !!devices?.isMicrophoneOn }
}

export const isAudible = ({ isMicrophoneOn, isSilenced }: OwnMedia): boolean => isMicrophoneOn && !isSilenced

export function createOwnTile({ id, name }: { id: number, name: string }, own: OwnMedia): CallTile {
  const isMicrophoneOn = isAudible(own)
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
