import { jump_url } from '@/frame/navigation'
import { setItem } from '@/store/cache'

export interface PlayedVideo {
  url: string
}

declare module '@/store/cache' {
  interface StoredValues {
    /** The video opened last, so that its page can play it again after a reload */
    video_A: PlayedVideo
  }
}

/** Opens a video on its own page. Pass `serverUrl` if `url` is a local file, which doesn't work after a reload. */
export function openVideoPage(url: string, serverUrl = url): void {
  setItem('video_A', { url: serverUrl })
  jump_url('/pages/dialog/video/video_A', {}, 'navigateTo', { url } satisfies PlayedVideo)
}
