import { randomInt } from 'node:crypto'
import { encodePng } from './png'

/**
 * The size of the captcha picture, and of its puzzle piece, in CSS pixels. The PNG files are twice as wide and high,
 * for sharp displays.
 */
export const PUZZLE_WIDTH = 320
export const PUZZLE_HEIGHT = 160
export const PIECE_SIZE = 52
const SCALE = 2
const KNOB_RADIUS = 7

type Colour = [red: number, green: number, blue: number]

/** Whether a point lies inside the puzzle piece: a square with a knob on the right and a matching notch on the left */
function isInsidePiece(x: number, y: number): boolean {
  const edge = PIECE_SIZE - 2 * KNOB_RADIUS
  const middle = PIECE_SIZE / 2
  const knob = Math.hypot(x - edge - KNOB_RADIUS / 3, y - middle) < KNOB_RADIUS
  const notch = Math.hypot(x - KNOB_RADIUS / 3, y - middle) < KNOB_RADIUS
  return knob || (x >= 0 && x < edge && y >= KNOB_RADIUS && y < PIECE_SIZE - KNOB_RADIUS && !notch)
}

const [OUTSIDE, INSIDE, EDGE] = [0, 1, 2]

function partOfPiece(x: number, y: number): number {
  if (!isInsidePiece(x, y))
    return OUTSIDE
  return isInsidePiece(x - 1, y) && isInsidePiece(x + 1, y) && isInsidePiece(x, y - 1) && isInsidePiece(x, y + 1) ? INSIDE : EDGE
}

/**
 * For each pixel of the piece, by rows: outside, inside or on the edge. All puzzles have the same piece, so this is
 * computed only once.
 */
const PIECE_SHAPE = Uint8Array.from({ length: (PIECE_SIZE * SCALE) ** 2 }, (_, at) => partOfPiece(at % (PIECE_SIZE * SCALE) / SCALE, Math.floor(at / (PIECE_SIZE * SCALE)) / SCALE))
const partAt = (x: number, y: number) => PIECE_SHAPE[(y * PIECE_SIZE * SCALE + x) * SCALE]

const WHITE: Colour = [255, 255, 255]
const SHADE: Colour = [20, 40, 50]

function mix([red, green, blue]: Colour, other: Colour, share: number): Colour {
  return [red + (other[0] - red) * share, green + (other[1] - green) * share, blue + (other[2] - blue) * share]
}

/** Creates a random landscape, hills under a morning sky, as a function that returns the colour of each point. */
function createLandscape(): (x: number, y: number) => Colour {
  const hue = () => randomInt(40)
  const sky: [Colour, Colour] = [[120 + hue(), 190 + hue(), 225], [250, 226 - hue(), 190 + hue()]]
  const sun = { x: 40 + randomInt(240), y: 24 + randomInt(30), size: 12 + randomInt(8) }
  const hills = [2, 1, 0].map((at) => {
    const [height, width, shift] = [8 + randomInt(14), 26 + randomInt(40), randomInt(300)]
    const ridge = Array.from({ length: PUZZLE_WIDTH * SCALE }, (_, column) => {
      const turn = (column / SCALE + shift) / width
      return 78 + at * 24 - height * Math.sin(turn) - height / 3 * Math.sin(turn * 3.7)
    })
    return { ridge, colour: [96 - at * 26 + hue() / 2, 186 - at * 34 + hue() / 2, 160 - at * 34 + hue() / 2] as Colour }
  })
  return (x, y) => {
    for (const { ridge, colour } of hills) {
      const depth = y - ridge[x * SCALE]
      if (depth > 0)
        return mix(colour, WHITE, Math.max(0, 0.16 - depth / 260))
    }
    const glow = Math.hypot(x - sun.x, y - sun.y)
    return glow < sun.size ? [255, 246, 214] : mix(mix(sky[0], sky[1], y / 110), [255, 250, 230], Math.max(0, 0.5 - glow / 90))
  }
}

/** Renders a picture as RGBA pixels. `colourAt` returns the colour of a point. */
function renderPixels(width: number, height: number, colourAt: (x: number, y: number) => Colour | [...Colour, alpha: number]): Uint8Array {
  const points = new Uint8Array(width * height * SCALE * SCALE * 4).fill(255)
  for (let row = 0, at = 0; row < height * SCALE; row++) {
    for (let column = 0; column < width * SCALE; column++, at += 4)
      points.set(colourAt(column / SCALE, row / SCALE), at)
  }
  return points
}

const toDataUrl = async (points: Uint8Array, width: number, height: number) =>
  `data:image/png;base64,${(await encodePng(points, width * SCALE, height * SCALE)).toString('base64')}`

const MAX_SCENES = 8
const scenes: Uint8Array[] = []

/**
 * Returns one of at most eight background pictures. Captchas share them, because drawing one takes long; only the place
 * of the gap is new in each captcha.
 */
function pickScene(): Uint8Array {
  if (scenes.length === MAX_SCENES)
    return scenes[randomInt(MAX_SCENES)]
  const scene = renderPixels(PUZZLE_WIDTH, PUZZLE_HEIGHT, createLandscape())
  scenes.push(scene)
  return scene
}

const offsetOf = (x: number, y: number) => (y * SCALE * PUZZLE_WIDTH + x) * SCALE * 4

export async function drawPuzzle() {
  const left = PIECE_SIZE + 24 + randomInt(PUZZLE_WIDTH - 2 * PIECE_SIZE - 40)
  const top = 8 + randomInt(PUZZLE_HEIGHT - PIECE_SIZE - 16)
  const scene = pickScene()
  const sceneColourAt = (x: number, y: number): Colour => {
    const at = offsetOf(x + left, y + top)
    return [scene[at], scene[at + 1], scene[at + 2]]
  }
  const gap = renderPixels(PIECE_SIZE, PIECE_SIZE, (x, y) => partAt(x, y) ? mix(sceneColourAt(x, y), partAt(x, y) === EDGE ? WHITE : SHADE, 0.55) : sceneColourAt(x, y))
  const piece = renderPixels(PIECE_SIZE, PIECE_SIZE, (x, y) => partAt(x, y) ? mix(sceneColourAt(x, y), WHITE, partAt(x, y) === EDGE ? 0.85 : 0.06) : [0, 0, 0, 0])
  const picture = scene.slice()
  const rowBytes = PIECE_SIZE * SCALE * 4
  for (let row = 0; row < PIECE_SIZE * SCALE; row++)
    picture.set(gap.subarray(row * rowBytes, (row + 1) * rowBytes), offsetOf(left, top + row / SCALE))
  return { left, top, picture: await toDataUrl(picture, PUZZLE_WIDTH, PUZZLE_HEIGHT), piece: await toDataUrl(piece, PIECE_SIZE, PIECE_SIZE) }
}
