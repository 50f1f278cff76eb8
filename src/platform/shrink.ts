import type { Drawing } from './drawPicture'
import type { DrawAnswer, DrawQuestion } from './drawWorker'
import { PICTURE_POINTS } from '@/wire/upload'
import { readPictureSize } from './pictureSize'

const MB = 1024 * 1024
/** What a picture may weigh once it has left, in MB */
const PICTURE_MB = 0.3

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

/** The picture at another size; rejects when this device can't read it. */
export const resizePicture = (file: Blob, width: number, height: number): Promise<Blob> => draw('copy', file, width, height)

async function sizeOf(file: Blob) {
  const url = URL.createObjectURL(file)
  try {
    return await readPictureSize(url) ?? { width: 0, height: 0 }
  }
  finally {
    URL.revokeObjectURL(url)
  }
}

/** The picture itself, or a copy with no more points than that: each takes four bytes on every phone that shows it. */
export async function withinPoints(file: Blob, most: number): Promise<Blob> {
  const { width, height } = await sizeOf(file)
  const scale = Math.sqrt(most / (width * height))
  return scale >= 1 ? file : resizePicture(file, Math.floor(width * scale), Math.floor(height * scale)).catch(() => file)
}

/**
 * The picture itself when it is light enough and takes no phone's whole memory once it is unpacked, else a smaller one in at most three passes.
 * A PNG stays one and keeps what shines through; a moving picture stays whole, and so does one that this device can't read.
 */
export async function getCompressImage(file: Blob, limit = PICTURE_MB): Promise<Blob> {
  if (file.type === 'image/gif')
    return file
  return file.size <= limit * MB ? withinPoints(file, PICTURE_POINTS) : draw('lighten', file, limit).catch(() => file)
}
