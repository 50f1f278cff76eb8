import { scaleImage } from '@/common/scaleImage'
import { drawAsPng } from './drawAsPng'

export interface VideoInfo {
  /** The length in seconds */
  duration: number
  width: number
  height: number
}

const TIMEOUT_MS = 15_000
/** The time in the video at which the preview picture is taken; the very first frame is often black. */
const POSTER_TIME_S = 0.5
/** A time beyond the end of any video. Jumping there makes the player find out the video's length. */
const BEYOND_END_S = 1e7

function waitForEvent(video: HTMLVideoElement, event: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(reject, TIMEOUT_MS, new Error(`the video can't be read: no ${event}`))
    video.addEventListener(event, () => {
      clearTimeout(timer)
      resolve()
    }, { once: true })
    video.addEventListener('error', () => {
      clearTimeout(timer)
      reject(new Error('the video can\'t be read'))
    }, { once: true })
  })
}

async function seek(video: HTMLVideoElement, time: number): Promise<void> {
  const arrived = waitForEvent(video, 'seeked')
  video.currentTime = time
  await arrived
}

async function withVideo<Result>(url: string, work: (video: HTMLVideoElement, info: VideoInfo) => Promise<Result> | Result): Promise<Result> {
  const video = Object.assign(document.createElement('video'), { autoplay: true, muted: true, playsInline: true })
  const loaded = waitForEvent(video, 'loadeddata')
  video.src = url
  try {
    // The video plays, muted, until its first frame has loaded, because some phones load nothing before playing.
    await loaded
    video.pause()
    // The device can play the sound but not the picture, which would be a black field.
    if (!video.videoWidth)
      throw new Error('the video\'s picture can\'t be decoded')
    // Videos recorded in browsers have an infinite length until the player has jumped to the end.
    if (video.duration === Infinity)
      await seek(video, BEYOND_END_S)
    return await work(video, { duration: video.duration, width: video.videoWidth, height: video.videoHeight })
  }
  finally {
    video.removeAttribute('src')
    video.load()
  }
}

/** Returns the length, width and height of a video. Rejects if the device can't play it. */
export const readVideoInfo = (url: string): Promise<VideoInfo> => withVideo(url, (_, info) => info)

/** Creates a PNG picture from the beginning of a video, at most 480 pixels on the longer side. */
export function createVideoPoster(url: string): Promise<Blob> {
  return withVideo(url, async (video, info) => {
    await seek(video, Math.min(POSTER_TIME_S, info.duration / 2))
    const { width, height } = scaleImage(info.width, info.height)
    return drawAsPng(video, width, height)
  })
}
