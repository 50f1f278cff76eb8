/** Settings of the beauty filter. `smooth` and `white` are strengths from 0 to 1. */
export interface BeautySettings {
  smooth: number
  /** Size of the details that are smoothed away, in pixels */
  grain: number
  white: number
}

declare class MediaStreamTrackProcessor {
  constructor(init: { track: MediaStreamTrack })
  readonly readable: ReadableStream<VideoFrame>
}

const FRAMES_PER_SECOND = 25
const MAX_SMOOTHING = 0.75
const MAX_BRIGHTENING = 0.45

type Source = VideoFrame | HTMLVideoElement

/**
 * Creates a canvas and a function that paints filtered frames on it. Smooths by blending in a coarser copy and
 * brightens by blending in white, which works in every browser.
 */
function createPainter(getSettings: () => BeautySettings) {
  const canvas = document.createElement('canvas')
  const pen = canvas.getContext('2d', { alpha: false })!
  const coarse = document.createElement('canvas')
  const coarsePen = coarse.getContext('2d', { alpha: false })!

  function paint(source: Source, width: number, height: number) {
    if (!width || !height)
      return
    if (canvas.width !== width || canvas.height !== height)
      Object.assign(canvas, { width, height })
    const { smooth, grain, white } = getSettings()
    pen.drawImage(source, 0, 0, width, height)
    if (smooth) {
      const [columns, rows] = [Math.round(width / grain), Math.round(height / grain)]
      if (coarse.width !== columns || coarse.height !== rows)
        Object.assign(coarse, { width: columns, height: rows })
      coarsePen.drawImage(canvas, 0, 0, columns, rows)
      pen.globalAlpha = smooth * MAX_SMOOTHING
      pen.drawImage(coarse, 0, 0, width, height)
      pen.globalAlpha = 1
    }
    if (white) {
      pen.globalCompositeOperation = 'soft-light'
      pen.globalAlpha = Math.min(1, white * 2 * MAX_BRIGHTENING)
      pen.fillStyle = '#fff'
      pen.fillRect(0, 0, width, height)
      pen.globalCompositeOperation = 'source-over'
      pen.globalAlpha = 1
    }
  }
  return { canvas, paint }
}

/** Paints each frame of the camera, also while the app is in the background, where browsers slow down timers. */
function processFrames(track: MediaStreamTrack, paint: (source: Source, width: number, height: number) => void): () => unknown {
  const reader = new MediaStreamTrackProcessor({ track }).readable.getReader()
  let isStopped = false
  const next = async () => {
    for (;;) {
      const { done, value: frame } = await reader.read()
      if (done)
        return
      if (!isStopped)
        paint(frame, frame.displayWidth, frame.displayHeight)
      frame.close()
      // Not at once: a frame that still waits would never be closed, and cameras stall when too many are open.
      if (isStopped)
        return reader.cancel()
    }
  }
  next().catch(error => console.debug('frames', error))
  return () => isStopped = true
}

function processByTimer(track: MediaStreamTrack, paint: (source: Source, width: number, height: number) => void): () => void {
  const video = document.createElement('video')
  Object.assign(video, { muted: true, playsInline: true, srcObject: new MediaStream([track]) })
  video.play().catch(error => console.debug('frames', error))
  const timer = setInterval(() => paint(video, video.videoWidth, video.videoHeight), 1000 / FRAMES_PER_SECOND)
  return () => {
    clearInterval(timer)
    video.srcObject = null
  }
}

/** Returns a camera track with the beauty filter applied. `stop` ends the filter but not the camera. */
export function applyBeautyFilter(track: MediaStreamTrack, getSettings: () => BeautySettings): { track: MediaStreamTrack, stop: () => void } {
  const { canvas, paint } = createPainter(getSettings)
  const { width = 640, height = 360 } = track.getSettings()
  Object.assign(canvas, { width, height })
  const stopProcessing = 'MediaStreamTrackProcessor' in globalThis ? processFrames(track, paint) : processByTimer(track, paint)
  const [filteredTrack] = canvas.captureStream(FRAMES_PER_SECOND).getVideoTracks()
  return {
    track: filteredTrack,
    stop() {
      stopProcessing()
      filteredTrack.stop()
    },
  }
}
