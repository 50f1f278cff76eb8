import type { RoomMedia } from './media'
import type { SentPicture } from '@/features/media/picture'
import { shallowReactive } from 'vue'

/** Such a room shows the same film to everybody, in the place of its anchor's camera. */
export function openFilm(address: string, anchor: number): RoomMedia {
  const picture: SentPicture = {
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
  const heard = shallowReactive(new Map([[anchor, { picture, devices, link: 'connected' as const }]]))
  return { heard, seat() {}, take() {}, gone() {}, close: () => heard.clear() }
}
