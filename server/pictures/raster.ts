import type { Buffer } from 'node:buffer'
import { createHash } from 'node:crypto'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { renderAsync, Resvg } from '@resvg/resvg-js'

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

/** Turns a drawing into a picture once. Phones show pictures many times faster than drawings. */
export function rasterise(svg: string, width = WIDTH): Picture {
  const tag = tagOf(svg, width)
  return kept.get(tag) ?? keep({ png: new Resvg(svg, options(width)).render().asPng(), tag })
}

const SHELF = join(import.meta.dirname, '../../node_modules/.cache/pictures')
const under = new Map<string, Promise<Picture>>()

async function draw(svg: string, width: number, tag: string): Promise<Picture> {
  const file = join(SHELF, `${tag}.png`)
  const known = await readFile(file).catch(() => undefined)
  if (known)
    return keep({ png: known, tag })
  const png = (await renderAsync(svg, options(width))).asPng()
  const fresh = `${file}.${process.pid}`
  mkdir(SHELF, { recursive: true }).then(() => writeFile(fresh, png)).then(() => rename(fresh, file)).catch(() => {})
  return keep({ png, tag })
}

/** The same for many pictures at once: beside other work, and each only once on this machine. */
export function rasteriseAside(svg: string, width = WIDTH): Promise<Picture> {
  const tag = tagOf(svg, width)
  const known = kept.get(tag)
  if (known)
    return Promise.resolve(known)
  const drawing = under.get(tag) ?? draw(svg, width, tag).finally(() => under.delete(tag))
  under.set(tag, drawing)
  return drawing
}
