import type { Buffer } from 'node:buffer'
import { createHash } from 'node:crypto'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { renderAsync } from '@resvg/resvg-js'
import { runFairly } from '../fairQueue'

/** Enough for the largest portrait on a sharp screen */
const WIDTH = 400
const KEPT = 400

export interface Picture {
  png: Buffer
  /** Changes with what is drawn */
  tag: string
}

const kept = new Map<string, Picture>()

const tagOf = (svg: string, width: number) => createHash('sha256').update(`${width} ${svg}`).digest('base64url').slice(0, 16)
const options = (width: number) => ({ fitTo: { mode: 'width' as const, value: width }, font: { loadSystemFonts: false } })

function keep(picture: Picture): Picture {
  const [oldest] = kept.keys()
  if (kept.size >= KEPT)
    kept.delete(oldest)
  kept.set(picture.tag, picture)
  return picture
}

const SHELF = join(import.meta.dirname, '../../node_modules/.cache/pictures')
const underway = new Map<string, Promise<Picture>>()

async function draw(svg: string, width: number, tag: string, isStored: boolean): Promise<Picture> {
  const file = join(SHELF, `${tag}.png`)
  const known = isStored ? await readFile(file).catch(() => undefined) : undefined
  if (known)
    return keep({ png: known, tag })
  const png = (await renderAsync(svg, options(width))).asPng()
  const fresh = `${file}.${process.pid}`
  if (isStored)
    mkdir(SHELF, { recursive: true }).then(() => writeFile(fresh, png)).then(() => rename(fresh, file)).catch(() => {})
  return keep({ png, tag })
}

interface Options {
  width?: number
  /** Drawn only once on this machine. Not for what shows pictures that users sent. */
  isStored?: boolean
}

/** Turns a drawing into a picture, outside the server's thread. Phones show pictures many times faster than drawings. */
export async function rasterise(svg: string, address: string, { width = WIDTH, isStored = false }: Options = {}): Promise<Picture> {
  const tag = tagOf(svg, width)
  return kept.get(tag) ?? runFairly(address, () => {
    const drawing = kept.get(tag) ?? underway.get(tag) ?? draw(svg, width, tag, isStored).finally(() => underway.delete(tag))
    if (drawing instanceof Promise)
      underway.set(tag, drawing)
    return drawing
  })
}
