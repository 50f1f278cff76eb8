/** A picture or video that is searched for QR codes, by the browser's detector or else by a library */
type Source = HTMLVideoElement | ImageBitmap

interface Detector { detect: (source: Source) => Promise<{ rawValue: string }[]> }
type DetectorClass = (new (options: { formats: string[] }) => Detector) & { getSupportedFormats: () => Promise<string[]> }

/**
 * Larger pictures are scaled down to this size, because searching them for a code takes longer without finding more.
 */
const MAX_SIDE_PX = 1000
const SCAN_INTERVAL_MS = 120

async function createSystemDetector(): Promise<Detector | undefined> {
  const { BarcodeDetector } = globalThis as { BarcodeDetector?: DetectorClass }
  const formats = await BarcodeDetector?.getSupportedFormats().catch((): string[] => [])
  return formats?.includes('qr_code') ? new BarcodeDetector!({ formats: ['qr_code'] }) : undefined
}

function sizeOf(source: Source): [number, number] {
  return source instanceof HTMLVideoElement ? [source.videoWidth, source.videoHeight] : [source.width, source.height]
}

async function createFallbackDetector(): Promise<Detector> {
  const { default: jsQR } = await import('jsqr')
  const context = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
  return {
    async detect(source) {
      const [width, height] = sizeOf(source)
      const scale = Math.min(1, MAX_SIDE_PX / Math.max(width, height))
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

const createDetector = async () => await createSystemDetector() ?? await createFallbackDetector()

/**
 * The width of the white margin that is added to a picture, relative to its size. QR codes at the edge can't be read
 * without one.
 */
const MARGIN = 0.06

async function addMargin(picture: Blob): Promise<ImageBitmap> {
  const bitmap = await createImageBitmap(picture)
  const margin = Math.ceil(Math.max(bitmap.width, bitmap.height) * MARGIN)
  const canvas = document.createElement('canvas')
  canvas.width = bitmap.width + 2 * margin
  canvas.height = bitmap.height + 2 * margin
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.drawImage(bitmap, margin, margin)
  bitmap.close()
  return createImageBitmap(canvas)
}

/** Returns the text of the QR code in a picture, or undefined. */
export async function readQrCodeFromPicture(picture: Blob): Promise<string | undefined> {
  const bitmap = await addMargin(picture)
  try {
    return (await (await createDetector()).detect(bitmap)).at(0)?.rawValue
  }
  finally {
    bitmap.close()
  }
}

/**
 * Shows the camera in the video element and calls `onFound` with the first QR code. Returns a function that stops
 * scanning. Rejects if no camera is available.
 */
export async function startQrScanner(video: HTMLVideoElement, onFound: (text: string) => void): Promise<() => void> {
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
    const codeDetector = await createDetector()
    const scan = async () => {
      const text = (await codeDetector.detect(video).catch(() => [])).at(0)?.rawValue
      if (ended)
        return
      if (text === undefined) {
        timer = setTimeout(scan, SCAN_INTERVAL_MS)
        return
      }
      stop()
      onFound(text)
    }
    scan()
    return stop
  }
  catch (error) {
    stop()
    throw error
  }
}
