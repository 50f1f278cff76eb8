import { jump_url } from '@/frame/navigation'

export interface PlayedVideo {
  url: string
}

/** Opens a video on a page of its own. */
export function playVideo(url: string): void {
  jump_url('/pages/dialog/video/video_A', {}, 'navigateTo', { url } satisfies PlayedVideo)
}
