import { MAX_PICTURE_PIXELS } from '@/wire/upload'

const MB = 1024 * 1024

/**
 * Sizes and qualities to try until the picture is small enough. Each attempt starts with the original, because
 * compressing a compressed picture would lose more quality.
 */
const ATTEMPTS = [
  { maxSide: 2048, quality: 0.8 },
  { maxSide: 1600, quality: 0.7 },
  { maxSide: 1280, quality: 0.6 },
]
const COPY_QUALITY = 0.9
/**
 * The shorter side of screenshots, which are PNG files or more than twice as long as wide. Their longer side has no limit
 * of its own, so that their text stays readable.
 */
const SCREENSHOT_SHORT_SIDE_PX = 1080

type Canvas = OffscreenCanvas | HTMLCanvasElement

/** Creates a canvas, as an element in older browsers, which lack `OffscreenCanvas`. */
function createCanvas(width: number, height: number): Canvas {
  if (typeof OffscreenCanvas !== 'undefined')
    return new OffscreenCanvas(width, height)
  return Object.assign(document.createElement('canvas'), { width, height })
}

function draw(picture: ImageBitmap, width: number, height: number, background?: string): Canvas {
  const canvas = createCanvas(width, height)
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  context.imageSmoothingQuality = 'high'
  if (background) {
    context.fillStyle = background
    context.fillRect(0, 0, width, height)
  }
  context.drawImage(picture, 0, 0, width, height)
  return canvas
}

function encode(canvas: Canvas, type: string, quality: number): Promise<Blob> {
  // In Firefox an `OffscreenCanvas` has an old `toBlob`, too, which never calls back.
  if ('convertToBlob' in canvas)
    return canvas.convertToBlob({ type, quality })
  return new Promise((resolve, reject) => {
    canvas.toBlob(blob => blob ? resolve(blob) : reject(new Error('the picture can\'t be written')), type, quality)
  })
}

/** Side of the square copy in which transparent parts are searched. It may miss tiny ones. */
const SAMPLE_SIDE_PX = 200

function isOpaque(picture: ImageBitmap): boolean {
  const context = draw(picture, SAMPLE_SIDE_PX, SAMPLE_SIDE_PX).getContext('2d') as CanvasRenderingContext2D
  return context.getImageData(0, 0, SAMPLE_SIDE_PX, SAMPLE_SIDE_PX).data.every((value, at) => at % 4 !== 3 || value === 255)
}

/** Pictures with transparent parts become PNG. All others become JPEG, which is much smaller. */
const outputFormatOf = (picture: ImageBitmap) => isOpaque(picture)
  ? { type: 'image/jpeg', ground: '#fff' }
  : { type: 'image/png' }

/** Returns the factor by which a picture shrinks so that its longer side fits `maxSide`; screenshots may stay longer. */
function scaleFor({ width, height }: ImageBitmap, isPng: boolean, maxSide: number): number {
  const [short, long] = [Math.min(width, height), Math.max(width, height)]
  const scale = Math.max(maxSide / long, isPng || long > 2 * short ? SCREENSHOT_SHORT_SIDE_PX / short : 0)
  return Math.min(1, scale, Math.sqrt(MAX_PICTURE_PIXELS / (width * height)))
}

async function withPicture<Result>(file: Blob, work: (picture: ImageBitmap) => Promise<Result>): Promise<Result> {
  const picture = await createImageBitmap(file)
  try {
    return await work(picture)
  }
  finally {
    picture.close()
  }
}

export const pictureTools = {
  /** Compresses a picture to at most `limit` MB. Tries three times at most, and then returns the smallest result. */
  compress: (file: Blob, limit: number) => withPicture(file, async (picture) => {
    const { type, ground } = outputFormatOf(picture)
    let smallest = picture.width * picture.height > MAX_PICTURE_PIXELS ? undefined : file
    for (const { maxSide, quality } of ATTEMPTS) {
      const scale = scaleFor(picture, file.type === 'image/png', maxSide)
      const size = (side: number) => Math.max(1, Math.floor(side * scale))
      const smaller = await encode(draw(picture, size(picture.width), size(picture.height), ground), type, quality)
      if (!smallest || smaller.size < smallest.size)
        smallest = smaller
      if (smallest.size <= limit * MB)
        break
    }
    return smallest!
  }),

  copy: (file: Blob, width: number, height: number) => withPicture(file, async (picture) => {
    const { type, ground } = outputFormatOf(picture)
    return encode(draw(picture, width, height, ground), type, COPY_QUALITY)
  }),
}

export type PictureTools = typeof pictureTools
