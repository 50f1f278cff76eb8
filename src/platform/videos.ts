import { scaleImage } from '@/common/scaleImage'

export interface VideoInfo {
  /** In seconds */
  duration: number
  width: number
  height: number
}

const TIMEOUT_MS = 15_000
/** The position of the preview picture; the very first frame is often black. */
const POSTER_TIME_S = 0.5
/** Beyond the end of any video */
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
    // Some phones load no data before the video plays.
    await loaded
    video.pause()
    // Recordings made in browsers report their length only after seeking to the end.
    if (video.duration === Infinity)
      await seek(video, BEYOND_END_S)
    return await work(video, { duration: video.duration, width: video.videoWidth, height: video.videoHeight })
  }
  finally {
    video.removeAttribute('src')
    video.load()
  }
}

/** Reads a video's length and size. Rejects if the device can't play it. */
export const readVideoInfo = (url: string): Promise<VideoInfo> => withVideo(url, (_, info) => info)

/** Creates a small PNG preview from the beginning of a video. */
export function createPoster(url: string): Promise<Blob> {
  return withVideo(url, async (video, info) => {
    await seek(video, Math.min(POSTER_TIME_S, info.duration / 2))
    const { width, height } = scaleImage(info.width, info.height)
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    canvas.getContext('2d')!.drawImage(video, 0, 0, width, height)
    return new Promise((resolve, reject) => canvas.toBlob(poster => poster ? resolve(poster) : reject(new Error('no poster'))))
  })
}
