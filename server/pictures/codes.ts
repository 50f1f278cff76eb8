/*
 * Turns a text into a QR code as an SVG, one unit per module, with a white margin.
 */
import { create } from 'qrcode'

const MARGIN = 2

export function drawQrCode(text: string): string {
  const { size, data } = create(text, { errorCorrectionLevel: 'M' }).modules
  // Modules come row by row: with size 21, index 45 is drawn at x 3, y 2.
  const dots = [...data].flatMap((dark, at) => dark ? [`M${at % size} ${Math.floor(at / size)}h1v1h-1z`] : []).join('')
  const side = size + 2 * MARGIN
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${-MARGIN} ${-MARGIN} ${side} ${side}" shape-rendering="crispEdges"><path fill="#fff" d="M${-MARGIN} ${-MARGIN}h${side}v${side}h-${side}z"/><path d="${dots}"/></svg>`
}
