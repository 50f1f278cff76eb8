import type { OwnMedia } from './ownMedia'
import type { Devices } from './peer'
import type { Picture } from './picture'

/** One person of a call or a meeting, as everybody in it is shown */
export interface Tile {
  id: number
  name: string
  sound?: MediaStreamTrack
  picture?: Picture
  mirrored?: boolean
  /** A screen, of which nothing may be cut off */
  whole?: boolean
  /** Still rings, or is on the way in */
  isWaiting?: boolean
  /** Why somebody isn't there */
  status?: string
  isMicrophoneOn?: boolean
  /** Without it there is no mark. */
  isCameraOn?: boolean
}

interface Shown {
  sound?: MediaStreamTrack
  picture?: Picture
  devices?: Devices
}

/** What can be seen and heard of somebody else. A camera that is off may leave its last picture behind. */
export function tileOf(id: number, name: string, { sound, picture, devices }: Shown = {}): Tile {
  const isSeen = devices?.isCameraOn || devices?.isSharing
  return { id, name, sound, picture: isSeen ? picture : undefined, whole: devices?.isSharing, isMicrophoneOn: !!devices?.isMicrophoneOn }
}

export const isHeard = ({ isMicrophoneOn, isSilenced }: OwnMedia): boolean => isMicrophoneOn && !isSilenced

export function ownTile({ id, name }: { id: number, name: string }, own: OwnMedia): Tile {
  const isMicrophoneOn = isHeard(own)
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
