import type { RoomMedia } from './media'
import type { AdaptiveVideo } from '@/features/media/picture'
import { shallowReactive } from 'vue'

/** For rooms that play a video file, the same for everybody, instead of the anchor's camera */
export function openVideoBroadcast(address: string, anchor: number): RoomMedia {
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
