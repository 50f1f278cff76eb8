import { create } from 'qrcode'

const QUIET = 2

/** A square code that cameras read */
export function drawCode(text: string): string {
  const { size, data } = create(text, { errorCorrectionLevel: 'M' }).modules
  const dots = [...data].flatMap((dark, at) => dark ? [`M${at % size} ${Math.floor(at / size)}h1v1h-1z`] : []).join('')
  const side = size + 2 * QUIET
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${-QUIET} ${-QUIET} ${side} ${side}" shape-rendering="crispEdges"><path fill="#fff" d="M${-QUIET} ${-QUIET}h${side}v${side}h-${side}z"/><path d="${dots}"/></svg>`
}
