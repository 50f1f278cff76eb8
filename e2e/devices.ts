import type { Locator, Page } from '@playwright/test'
import { expect } from './test'

/** Waits until a video is playing. */
export const expectVideoPlaying = (picture: Locator) => expect.poll(() => picture.evaluate(async (video: HTMLVideoElement) => {
  const before = video.getVideoPlaybackQuality().totalVideoFrames
  await new Promise(resolve => setTimeout(resolve, 500))
  return video.getVideoPlaybackQuality().totalVideoFrames - before
})).toBeGreaterThan(0)

/** Tracks the cameras and microphones that the app opens. The returned function lists those still open. */
export async function trackDevices(page: Page): Promise<() => Promise<string[]>> {
  await page.evaluate(() => {
    const opened: MediaStreamTrack[] = []
    Object.assign(window, { opened })
    const devices = navigator.mediaDevices
    const open = devices.getUserMedia.bind(devices)
    devices.getUserMedia = async (wish) => {
      const stream = await open(wish)
      opened.push(...stream.getTracks())
      return stream
    }
  })
  return () => page.evaluate(() => (window as unknown as { opened: MediaStreamTrack[] }).opened.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind).sort())
}
