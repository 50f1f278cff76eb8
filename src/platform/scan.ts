/** Reads QR codes: by the system where it can, else by ourselves. */
type Source = HTMLVideoElement | ImageBitmap

interface Detector { detect: (source: Source) => Promise<{ rawValue: string }[]> }
type DetectorClass = (new (options: { formats: string[] }) => Detector) & { getSupportedFormats: () => Promise<string[]> }

/** Larger pictures only take longer. */
const LONGEST_PX = 1000
const LOOK_MS = 120

async function systemDetector(): Promise<Detector | undefined> {
  const { BarcodeDetector } = globalThis as { BarcodeDetector?: DetectorClass }
  const formats = await BarcodeDetector?.getSupportedFormats().catch((): string[] => [])
  return formats?.includes('qr_code') ? new BarcodeDetector!({ formats: ['qr_code'] }) : undefined
}

function sizeOf(source: Source): [number, number] {
  return source instanceof HTMLVideoElement ? [source.videoWidth, source.videoHeight] : [source.width, source.height]
}

async function ownDetector(): Promise<Detector> {
  const { default: jsQR } = await import('jsqr')
  const context = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
  return {
    async detect(source) {
      const [width, height] = sizeOf(source)
      const scale = Math.min(1, LONGEST_PX / Math.max(width, height))
      if (!width || !height)
        return []
      const { canvas } = context
      canvas.width = Math.ceil(width * scale)
      canvas.height = Math.ceil(height * scale)
      context.drawImage(source, 0, 0, canvas.width, canvas.height)
      const code = jsQR(context.getImageData(0, 0, canvas.width, canvas.height).data, canvas.width, canvas.height)
      return code ? [{ rawValue: code.data }] : []
    },
  }
}

const detector = async () => await systemDetector() ?? await ownDetector()

/** What is transparent would read as black; and a code wants room around it, of which a picture may have none. */
const ROOM = 0.06

async function onPaper(picture: Blob): Promise<ImageBitmap> {
  const bitmap = await createImageBitmap(picture)
  const room = Math.ceil(Math.max(bitmap.width, bitmap.height) * ROOM)
  const canvas = document.createElement('canvas')
  canvas.width = bitmap.width + 2 * room
  canvas.height = bitmap.height + 2 * room
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.drawImage(bitmap, room, room)
  bitmap.close()
  return createImageBitmap(canvas)
}

/** The text of the QR code in a picture; nothing when there is none. */
export async function readCode(picture: Blob): Promise<string | undefined> {
  const bitmap = await onPaper(picture)
  try {
    return (await (await detector()).detect(bitmap)).at(0)?.rawValue
  }
  finally {
    bitmap.close()
  }
}

/** Shows the camera in the video and tells the first code that comes before it. Rejects when there is no camera; the returned function lets it go. */
export async function startScanner(video: HTMLVideoElement, found: (text: string) => void): Promise<() => void> {
  const stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment', width: { ideal: 1280 } } })
  let timer: ReturnType<typeof setTimeout>
  let ended = false
  const stop = () => {
    ended = true
    clearTimeout(timer)
    stream.getTracks().forEach(track => track.stop())
    video.srcObject = null
  }
  try {
    video.srcObject = stream
    await video.play()
    const eye = await detector()
    const look = async () => {
      const text = (await eye.detect(video).catch(() => [])).at(0)?.rawValue
      if (ended)
        return
      if (text === undefined) {
        timer = setTimeout(look, LOOK_MS)
        return
      }
      stop()
      found(text)
    }
    look()
    return stop
  }
  catch (error) {
    stop()
    throw error
  }
}
