/*
 * Draws the picture file named in each task as a square PNG and returns its bytes.
 */
import type { Buffer } from 'node:buffer'
import { readFileSync } from 'node:fs'
import { Resvg } from '@resvg/resvg-js'
import { serveChildTasks } from '../childTask'

const WIDTH = 200

serveChildTasks(({ path, type }: { path: string, type: string }): Buffer => {
  const picture = `data:${type};base64,${readFileSync(path, 'base64')}`
  // `slice` fills the square and cuts the overhang evenly: a 400×200 picture loses 100 pixels left
  // and right.
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100"><image href="${picture}" width="100" height="100" preserveAspectRatio="xMidYMid slice"/></svg>`
  return new Resvg(drawing, { fitTo: { mode: 'width', value: WIDTH }, font: { loadSystemFonts: false } }).render().asPng()
})
