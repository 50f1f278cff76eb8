/** How much a picture is smoothed and lit, from 0 to 1 */
export interface Retouch {
  smooth: number
  /** How coarse the smoothing is: what it melts together, in parts of the picture's width */
  grain: number
  white: number
}

declare class MediaStreamTrackProcessor {
  constructor(init: { track: MediaStreamTrack })
  readonly readable: ReadableStream<VideoFrame>
}

const FRAMES = 25
const STRONGEST_SMOOTHING = 0.75
const STRONGEST_LIGHT = 0.45

type Source = VideoFrame | HTMLVideoElement

/** Smoothing lays a coarser copy over the picture, lighting a veil of white: both work in every browser. */
function painter(retouch: () => Retouch) {
  const canvas = document.createElement('canvas')
  const pen = canvas.getContext('2d', { alpha: false })!
  const coarse = document.createElement('canvas')
  const coarsePen = coarse.getContext('2d', { alpha: false })!

  function paint(source: Source, width: number, height: number) {
    if (!width || !height)
      return
    if (canvas.width !== width || canvas.height !== height)
      Object.assign(canvas, { width, height })
    const { smooth, grain, white } = retouch()
    pen.drawImage(source, 0, 0, width, height)
    if (smooth) {
      const [columns, rows] = [Math.round(width / grain), Math.round(height / grain)]
      if (coarse.width !== columns || coarse.height !== rows)
        Object.assign(coarse, { width: columns, height: rows })
      coarsePen.drawImage(canvas, 0, 0, columns, rows)
      pen.globalAlpha = smooth * STRONGEST_SMOOTHING
      pen.drawImage(coarse, 0, 0, width, height)
      pen.globalAlpha = 1
    }
    if (white) {
      pen.globalCompositeOperation = 'soft-light'
      pen.globalAlpha = Math.min(1, white * 2 * STRONGEST_LIGHT)
      pen.fillStyle = '#fff'
      pen.fillRect(0, 0, width, height)
      pen.globalCompositeOperation = 'source-over'
      pen.globalAlpha = 1
    }
  }
  return { canvas, paint }
}

/** Frame by frame as they come, also while the app is in the back */
function follow(track: MediaStreamTrack, paint: (source: Source, width: number, height: number) => void): () => unknown {
  const reader = new MediaStreamTrackProcessor({ track }).readable.getReader()
  const next = async () => {
    for (;;) {
      const { done, value: frame } = await reader.read()
      if (done)
        return
      paint(frame, frame.displayWidth, frame.displayHeight)
      frame.close()
    }
  }
  next().catch(error => console.debug('frames', error))
  return () => reader.cancel().catch(error => console.debug('frames', error))
}

function watch(track: MediaStreamTrack, paint: (source: Source, width: number, height: number) => void): () => void {
  const video = document.createElement('video')
  Object.assign(video, { muted: true, playsInline: true, srcObject: new MediaStream([track]) })
  video.play().catch(error => console.debug('frames', error))
  const timer = setInterval(() => paint(video, video.videoWidth, video.videoHeight), 1000 / FRAMES)
  return () => {
    clearInterval(timer)
    video.srcObject = null
  }
}

/** The same picture, retouched as `retouch` says at each moment. It ends with the answered function; the camera itself stays open. */
export function beautify(track: MediaStreamTrack, retouch: () => Retouch): { track: MediaStreamTrack, stop: () => void } {
  const { canvas, paint } = painter(retouch)
  const { width = 640, height = 360 } = track.getSettings()
  Object.assign(canvas, { width, height })
  const unfollow = 'MediaStreamTrackProcessor' in globalThis ? follow(track, paint) : watch(track, paint)
  const [painted] = canvas.captureStream(FRAMES).getVideoTracks()
  return {
    track: painted,
    stop() {
      unfollow()
      painted.stop()
    },
  }
}
