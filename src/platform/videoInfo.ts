import { scaleImage } from '@/common/scaleImage'

export interface VideoInfo {
  /** In seconds */
  duration: number
  width: number
  height: number
}

const PATIENCE_MS = 15_000
/** The very first frame is often black. */
const POSTER_AT_S = 0.5
/** Further than any video goes */
const FAR_S = 1e7

function happens(video: HTMLVideoElement, event: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const late = setTimeout(reject, PATIENCE_MS, new Error(`the video can't be read: no ${event}`))
    video.addEventListener(event, () => {
      clearTimeout(late)
      resolve()
    }, { once: true })
    video.addEventListener('error', () => {
      clearTimeout(late)
      reject(new Error('the video can\'t be read'))
    }, { once: true })
  })
}

async function seek(video: HTMLVideoElement, time: number): Promise<void> {
  const there = happens(video, 'seeked')
  video.currentTime = time
  await there
}

async function withVideo<Result>(url: string, work: (video: HTMLVideoElement, info: VideoInfo) => Promise<Result> | Result): Promise<Result> {
  const video = Object.assign(document.createElement('video'), { autoplay: true, muted: true, playsInline: true })
  const known = happens(video, 'loadeddata')
  video.src = url
  try {
    // Some phones read nothing before it plays.
    await known
    video.pause()
    // What a browser has recorded says its length only at its end.
    if (video.duration === Infinity)
      await seek(video, FAR_S)
    return await work(video, { duration: video.duration, width: video.videoWidth, height: video.videoHeight })
  }
  finally {
    video.removeAttribute('src')
    video.load()
  }
}

/** Reads how long and how large a video is; rejects when this device can't play it. */
export const readVideo = (url: string): Promise<VideoInfo> => withVideo(url, (_, info) => info)

/** An early frame of a video, as a small PNG */
export function takePoster(url: string): Promise<Blob> {
  return withVideo(url, async (video, info) => {
    await seek(video, Math.min(POSTER_AT_S, info.duration / 2))
    const { width, height } = scaleImage(info.width, info.height)
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    canvas.getContext('2d')!.drawImage(video, 0, 0, width, height)
    return new Promise((resolve, reject) => canvas.toBlob(poster => poster ? resolve(poster) : reject(new Error('no poster'))))
  })
}
