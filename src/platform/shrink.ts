import type { Drawing } from './drawPicture'
import type { DrawAnswer, DrawQuestion } from './drawWorker'

const MB = 1024 * 1024
/** What a picture may weigh once it has left, in MB */
export const PICTURE_MB = 0.3

let worker: Worker | undefined

/** Pictures are drawn beside the page, so that it goes on moving; some older phones can only do it on the page. */
async function draw<Name extends keyof Drawing>(name: Name, ...given: Parameters<Drawing[Name]>): Promise<Blob> {
  if (typeof OffscreenCanvas === 'undefined') {
    const { drawing } = await import('./drawPicture')
    return (drawing[name] as (...given: unknown[]) => Promise<Blob>)(...given)
  }
  const { port1: mine, port2: its } = new MessageChannel()
  const drawer = worker ??= new Worker(new URL('./drawWorker.ts', import.meta.url), { type: 'module' })
  drawer.postMessage({ name, given } satisfies DrawQuestion, [its])
  return new Promise((resolve, reject) => {
    const broken = ({ message }: ErrorEvent) => {
      worker = undefined
      reject(new Error(message || 'pictures can\'t be drawn'))
    }
    drawer.addEventListener('error', broken)
    mine.onmessage = ({ data }: MessageEvent<DrawAnswer>) => {
      drawer.removeEventListener('error', broken)
      mine.close()
      if ('drawn' in data)
        resolve(data.drawn)
      else
        reject(new Error(data.failed))
    }
  })
}

/**
 * The picture itself when it is light enough, else a smaller one in at most three passes.
 * A PNG stays one and keeps what shines through; a moving picture stays whole, and so does one that this device can't read.
 */
export async function getCompressImage(file: Blob, limit = PICTURE_MB): Promise<Blob> {
  if (file.type === 'image/gif' || file.size <= limit * MB)
    return file
  return draw('lighten', file, limit).catch(() => file)
}

/** The picture at another size; rejects when this device can't read it. */
export const resizePicture = (file: Blob, width: number, height: number): Promise<Blob> => draw('copy', file, width, height)
