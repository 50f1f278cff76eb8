import { PICTURE_POINTS } from '@/wire/upload'

const MB = 1024 * 1024

/** Each pass begins with the original, so that no loss adds up; the first that fits is taken. */
const PASSES = [
  { longest: 2048, quality: 0.8 },
  { longest: 1600, quality: 0.7 },
  { longest: 1280, quality: 0.6 },
]
const COPY_QUALITY = 0.9

type Canvas = OffscreenCanvas | HTMLCanvasElement

/** Older browsers can only draw on an element of the page. */
function canvasOf(width: number, height: number): Canvas {
  if (typeof OffscreenCanvas !== 'undefined')
    return new OffscreenCanvas(width, height)
  return Object.assign(document.createElement('canvas'), { width, height })
}

function draw(picture: ImageBitmap, width: number, height: number, ground?: string): Canvas {
  const canvas = canvasOf(width, height)
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  context.imageSmoothingQuality = 'high'
  if (ground) {
    context.fillStyle = ground
    context.fillRect(0, 0, width, height)
  }
  context.drawImage(picture, 0, 0, width, height)
  return canvas
}

function write(canvas: Canvas, type: string, quality: number): Promise<Blob> {
  if (!('toBlob' in canvas))
    return canvas.convertToBlob({ type, quality })
  return new Promise((resolve, reject) => {
    canvas.toBlob(blob => blob ? resolve(blob) : reject(new Error('the picture can\'t be written')), type, quality)
  })
}

/** What can shine through stays so: a PNG stays one, everything else becomes a JPEG. */
const formOf = ({ type }: Blob) => type === 'image/png' || type === 'image/gif'
  ? { type: 'image/png' }
  : { type: 'image/jpeg', ground: '#fff' }

async function withPicture<Result>(file: Blob, work: (picture: ImageBitmap) => Promise<Result>): Promise<Result> {
  const picture = await createImageBitmap(file)
  try {
    return await work(picture)
  }
  finally {
    picture.close()
  }
}

export const drawing = {
  /** The lightest of at most three tries; the first that is light enough ends them. */
  lighten: (file: Blob, limit: number) => withPicture(file, async (picture) => {
    const { type, ground } = formOf(file)
    let smallest = picture.width * picture.height > PICTURE_POINTS ? undefined : file
    for (const { longest, quality } of PASSES) {
      const scale = Math.min(1, longest / Math.max(picture.width, picture.height))
      const size = (side: number) => Math.max(1, Math.round(side * scale))
      const smaller = await write(draw(picture, size(picture.width), size(picture.height), ground), type, quality)
      if (!smallest || smaller.size < smallest.size)
        smallest = smaller
      if (smallest.size <= limit * MB)
        break
    }
    return smallest!
  }),

  copy: (file: Blob, width: number, height: number) => withPicture(file, async (picture) => {
    const { type, ground } = formOf(file)
    return write(draw(picture, width, height, ground), type, COPY_QUALITY)
  }),
}

export type Drawing = typeof drawing
