export interface VideoInfo {
  /** In seconds */
  duration: number
  width: number
  height: number
}

/** Reads how long and how large a video is; rejects when this device can't play it. */
export function readVideo(url: string): Promise<VideoInfo> {
  return new Promise((resolve, reject) => {
    const video = document.createElement('video')
    video.preload = 'metadata'
    video.onloadedmetadata = () => resolve({ duration: video.duration, width: video.videoWidth, height: video.videoHeight })
    video.onerror = () => reject(new Error('the video can\'t be read'))
    video.src = url
  })
}
