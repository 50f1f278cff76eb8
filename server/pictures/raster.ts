import type { Buffer } from 'node:buffer'
import { createHash } from 'node:crypto'
import { Resvg } from '@resvg/resvg-js'

/** Enough for the largest portrait on a sharp screen */
const WIDTH = 400
const KEPT = 400

export interface Picture {
  png: Buffer
  /** Changes with what is drawn */
  tag: string
}

const kept = new Map<string, Picture>()

/** Turns a drawing into a picture once. Phones show pictures many times faster than drawings. */
export function rasterise(svg: string, width = WIDTH): Picture {
  const tag = createHash('sha256').update(`${width} ${svg}`).digest('base64url').slice(0, 16)
  const known = kept.get(tag)
  if (known)
    return known
  const png = new Resvg(svg, { fitTo: { mode: 'width', value: width }, font: { loadSystemFonts: false } }).render().asPng()
  const [oldest] = kept.keys()
  if (kept.size >= KEPT)
    kept.delete(oldest)
  kept.set(tag, { png, tag })
  return { png, tag }
}
