import type { LocalFile } from '@/common/fileKinds'
import type { VideoInfo } from '@/platform/videoInfo'

/** What a post shows: some pictures, in the order in which they were picked, or one video with a frame that stands for it. */
export interface PickedMedia {
  pictures: LocalFile[]
  video?: LocalFile & VideoInfo & { poster: LocalFile }
}
