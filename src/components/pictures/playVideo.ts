import { jump_url } from '@/frame/navigation'
import { setItem } from '@/store/cache'

export interface PlayedVideo {
  url: string
}

declare module '@/store/cache' {
  interface Stored {
    /** The video that was opened last: after a reload its page plays it again. */
    video_A: PlayedVideo
  }
}

/** Opens a video on a page of its own. A local file has an address only until the reload; `serverUrl` works afterwards, too. */
export function playVideo(url: string, serverUrl = url): void {
  setItem('video_A', { url: serverUrl })
  jump_url('/pages/dialog/video/video_A', {}, 'navigateTo', { url } satisfies PlayedVideo)
}
