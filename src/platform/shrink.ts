const MB = 1024 * 1024
/** What a picture may weigh once it has left, in MB */
export const PICTURE_MB = 0.3

/** Each pass begins with the original, so that no loss adds up; the first that fits is taken. */
const PASSES = [
  { longest: 2048, quality: 0.8 },
  { longest: 1600, quality: 0.7 },
  { longest: 1280, quality: 0.6 },
]

function draw(picture: ImageBitmap, longest: number, ground?: string): HTMLCanvasElement {
  const scale = Math.min(1, longest / Math.max(picture.width, picture.height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(picture.width * scale))
  canvas.height = Math.max(1, Math.round(picture.height * scale))
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  if (ground) {
    context.fillStyle = ground
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas
}

function write(canvas: HTMLCanvasElement, type: string, quality: number): Promise<Blob> {
  return new Promise((resolve, reject) => {
    canvas.toBlob(blob => blob ? resolve(blob) : reject(new Error('the picture can\'t be written')), type, quality)
  })
}

/**
 * The picture itself when it is light enough, else a smaller one in at most three passes.
 * A PNG stays one and keeps what shines through; a moving picture stays whole, and so does one that only others can read.
 */
export async function getCompressImage(file: Blob, limit = PICTURE_MB): Promise<Blob> {
  if (file.type === 'image/gif' || file.size <= limit * MB)
    return file
  const png = file.type === 'image/png'
  const picture = await createImageBitmap(file).catch(() => undefined)
  if (!picture)
    return file
  try {
    let smallest = file
    for (const { longest, quality } of PASSES) {
      const smaller = await write(draw(picture, longest, png ? undefined : '#fff'), png ? 'image/png' : 'image/jpeg', quality)
      if (smaller.size < smallest.size)
        smallest = smaller
      if (smallest.size <= limit * MB)
        break
    }
    return smallest
  }
  finally {
    picture.close()
  }
}
