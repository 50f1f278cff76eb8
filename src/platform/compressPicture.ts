import type { PictureRequest, PictureResponse } from './pictureWorker'
import type { PictureTools } from './resizePicture'
import { MAX_PICTURE_PIXELS } from '@/wire/upload'
import { drawAsPng } from './drawAsPng'
import { readPictureSize } from './pictureSize'

const MB = 1024 * 1024
/** The size above which a picture is compressed before it is uploaded */
const MAX_PICTURE_MB = 0.3

let worker: Worker | undefined

/**
 * Compresses or resizes a picture in a worker, so that the page stays responsive; on older phones, in the page itself.
 */
async function processPicture<Name extends keyof PictureTools>(name: Name, ...given: Parameters<PictureTools[Name]>): Promise<Blob> {
  if (typeof OffscreenCanvas === 'undefined') {
    const { pictureTools } = await import('./resizePicture')
    return (pictureTools[name] as (...given: unknown[]) => Promise<Blob>)(...given)
  }
  const { port1: port, port2: workerPort } = new MessageChannel()
  const pictureWorker = worker ??= new Worker(new URL('./pictureWorker.ts', import.meta.url), { type: 'module' })
  pictureWorker.postMessage({ name, given } satisfies PictureRequest, [workerPort])
  return new Promise((resolve, reject) => {
    const onError = ({ message }: ErrorEvent) => {
      worker = undefined
      reject(new Error(message || 'pictures can\'t be drawn'))
    }
    pictureWorker.addEventListener('error', onError)
    port.onmessage = ({ data }: MessageEvent<PictureResponse>) => {
      pictureWorker.removeEventListener('error', onError)
      port.close()
      if ('drawn' in data)
        resolve(data.drawn)
      else
        reject(new Error(data.failed))
    }
  })
}

/** The longer side at which SVG pictures are drawn, whatever size they state: often it's that of a small icon. */
const SVG_SIDE_PX = 1080

/**
 * Converts a picked SVG picture to PNG, because the server lets nobody display SVG files. It's drawn in the page, because
 * workers can't read SVG. Returns other pictures, and those that the device can't read, unchanged.
 */
export async function convertSvgToPng(file: File): Promise<File> {
  if (file.type !== 'image/svg+xml')
    return file
  const picture = new Image()
  picture.src = URL.createObjectURL(file)
  try {
    await picture.decode()
    const { naturalWidth: width, naturalHeight: height } = picture
    const scale = SVG_SIDE_PX / Math.max(width, height)
    const png = await drawAsPng(picture, Math.ceil(width * scale), Math.ceil(height * scale))
    return new File([png], file.name.replace(/\.svg$/i, '.png'), { type: png.type })
  }
  catch {
    return file
  }
  finally {
    URL.revokeObjectURL(picture.src)
  }
}

/**
 * Resizes a picture to exactly this width and height, without keeping its proportions. Rejects if the device can't read
 * it.
 */
export const resizePicture = (file: Blob, width: number, height: number): Promise<Blob> => processPicture('copy', file, width, height)

async function sizeOf(file: Blob) {
  const url = URL.createObjectURL(file)
  try {
    return await readPictureSize(url) ?? { width: 0, height: 0 }
  }
  finally {
    URL.revokeObjectURL(url)
  }
}

/**
 * Scales a picture down if it has more than `maxPixels`, because displaying it takes four bytes per pixel. Pictures
 * that the device can't read stay unchanged.
 */
export async function downscalePicture(file: Blob, maxPixels: number): Promise<Blob> {
  const { width, height } = await sizeOf(file)
  const scale = Math.sqrt(maxPixels / (width * height))
  return scale >= 1 ? file : resizePicture(file, Math.floor(width * scale), Math.floor(height * scale)).catch(() => file)
}

/**
 * Compresses a picture if it has too many bytes or pixels. Transparent parts stay transparent; GIFs and unreadable
 * files stay unchanged.
 */
export async function getCompressImage(file: Blob, limit = MAX_PICTURE_MB): Promise<Blob> {
  if (file.type === 'image/gif')
    return file
  return file.size <= limit * MB ? downscalePicture(file, MAX_PICTURE_PIXELS) : processPicture('compress', file, limit).catch(() => file)
}
