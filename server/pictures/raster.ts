import type { Buffer } from 'node:buffer'
import { createHash } from 'node:crypto'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { renderAsync } from '@resvg/resvg-js'
import { runFairly } from '../fairQueue'

/** Width of pictures in pixels, unless the caller sets another: enough for the largest avatar on a sharp display */
const DEFAULT_WIDTH = 400
const MAX_CACHED = 400

export interface Picture {
  png: Buffer
  /** A hash of the drawing, used as ETag */
  tag: string
}

const cache = new Map<string, Picture>()

const tagOf = (svg: string, width: number) => createHash('sha256').update(`${width} ${svg}`).digest('base64url').slice(0, 16)
const options = (width: number) => ({ fitTo: { mode: 'width' as const, value: width }, font: { loadSystemFonts: false } })

function addToCache(picture: Picture): Picture {
  const [oldest] = cache.keys()
  if (cache.size >= MAX_CACHED)
    cache.delete(oldest)
  cache.set(picture.tag, picture)
  return picture
}

const CACHE_FOLDER = join(import.meta.dirname, '../../node_modules/.cache/pictures')
const pending = new Map<string, Promise<Picture>>()

async function draw(svg: string, width: number, tag: string, isStored: boolean): Promise<Picture> {
  const file = join(CACHE_FOLDER, `${tag}.png`)
  const stored = isStored ? await readFile(file).catch(() => undefined) : undefined
  if (stored)
    return addToCache({ png: stored, tag })
  const png = (await renderAsync(svg, options(width))).asPng()
  const fresh = `${file}.${process.pid}`
  if (isStored)
    mkdir(CACHE_FOLDER, { recursive: true }).then(() => writeFile(fresh, png)).then(() => rename(fresh, file)).catch(() => {})
  return addToCache({ png, tag })
}

interface Options {
  width?: number
  /**
   * Whether to cache the picture on disk, too. Not for pictures that contain users' uploads: a copy would remain after
   * the upload is deleted.
   */
  isStored?: boolean
}

/** Converts an SVG to PNG, which phones display many times faster. Returns it from the cache if possible. */
export async function renderCachedPng(svg: string, clientIp: string, { width = DEFAULT_WIDTH, isStored = false }: Options = {}): Promise<Picture> {
  const tag = tagOf(svg, width)
  return cache.get(tag) ?? runFairly(clientIp, () => {
    const drawing = cache.get(tag) ?? pending.get(tag) ?? draw(svg, width, tag, isStored).finally(() => pending.delete(tag))
    if (drawing instanceof Promise)
      pending.set(tag, drawing)
    return drawing
  })
}
