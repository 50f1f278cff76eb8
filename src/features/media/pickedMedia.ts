import type { LocalFile } from '@/common/files'
import type { VideoInfo } from '@/platform/videos'

/** The media of a post: pictures in the order in which they were picked, or one video with its poster */
export interface PickedMedia {
  pictures: LocalFile[]
  video?: LocalFile & VideoInfo & { poster: LocalFile }
}
