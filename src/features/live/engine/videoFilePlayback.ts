import type { RoomMedia } from './media'
import type { AdaptiveVideo } from '@/features/media/displayableVideo'
import { shallowReactive } from 'vue'

/** Creates the media of a room that shows a video file instead of the anchor's camera. Each device plays it itself. */
export function createVideoFilePlayback(address: string, anchor: number): RoomMedia {
  const picture: AdaptiveVideo = {
    attach(element) {
      element.src = address
      element.loop = true
    },
    detach(element) {
      element.removeAttribute('src')
      element.load()
    },
  }
  const devices = { isMicrophoneOn: true, isCameraOn: true, isSharing: false }
  const participants = shallowReactive(new Map([[anchor, { picture, devices, link: 'connected' as const }]]))
  return { participants, setSeated() {}, receiveSignal() {}, removeUser() {}, close: () => participants.clear() }
}
