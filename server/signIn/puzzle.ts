import { randomInt } from 'node:crypto'
import { png } from './png'

/** In CSS pixels; the pictures have twice as many pixels, for sharp displays. */
export const WIDTH = 320
export const HEIGHT = 160
export const SIZE = 52
const SCALE = 2
const KNOB = 7

type Colour = [red: number, green: number, blue: number]

/** Whether a point lies inside the puzzle piece: a square with a knob on the right and a matching notch on the left */
function isInsidePiece(x: number, y: number): boolean {
  const edge = SIZE - 2 * KNOB
  const middle = SIZE / 2
  const knob = Math.hypot(x - edge - KNOB / 3, y - middle) < KNOB
  const bay = Math.hypot(x - KNOB / 3, y - middle) < KNOB
  return knob || (x >= 0 && x < edge && y >= KNOB && y < SIZE - KNOB && !bay)
}

const [OUTSIDE, INSIDE, EDGE] = [0, 1, 2]

function partOfPiece(x: number, y: number): number {
  if (!isInsidePiece(x, y))
    return OUTSIDE
  return isInsidePiece(x - 1, y) && isInsidePiece(x + 1, y) && isInsidePiece(x, y - 1) && isInsidePiece(x, y + 1) ? INSIDE : EDGE
}

/** The same for every puzzle, so it is computed once, by rows */
const PIECE = Uint8Array.from({ length: (SIZE * SCALE) ** 2 }, (_, at) => partOfPiece(at % (SIZE * SCALE) / SCALE, Math.floor(at / (SIZE * SCALE)) / SCALE))
const partAt = (x: number, y: number) => PIECE[(y * SIZE * SCALE + x) * SCALE]

const WHITE: Colour = [255, 255, 255]
const SHADE: Colour = [20, 40, 50]

function mix([red, green, blue]: Colour, other: Colour, share: number): Colour {
  return [red + (other[0] - red) * share, green + (other[1] - green) * share, blue + (other[2] - blue) * share]
}

/** Returns the colour of each point of a random landscape: hills under a morning sky. */
function createLandscape(): (x: number, y: number) => Colour {
  const hue = () => randomInt(40)
  const sky: [Colour, Colour] = [[120 + hue(), 190 + hue(), 225], [250, 226 - hue(), 190 + hue()]]
  const sun = { x: 40 + randomInt(240), y: 24 + randomInt(30), size: 12 + randomInt(8) }
  const hills = [2, 1, 0].map((at) => {
    const [height, width, shift] = [8 + randomInt(14), 26 + randomInt(40), randomInt(300)]
    const ridge = Array.from({ length: WIDTH * SCALE }, (_, column) => {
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

/** Renders a picture as RGBA pixels. */
function draw(width: number, height: number, colourAt: (x: number, y: number) => Colour | [...Colour, alpha: number]): Uint8Array {
  const points = new Uint8Array(width * height * SCALE * SCALE * 4).fill(255)
  for (let row = 0, at = 0; row < height * SCALE; row++) {
    for (let column = 0; column < width * SCALE; column++, at += 4)
      points.set(colourAt(column / SCALE, row / SCALE), at)
  }
  return points
}

const addressOf = async (points: Uint8Array, width: number, height: number) =>
  `data:image/png;base64,${(await png(points, width * SCALE, height * SCALE)).toString('base64')}`

const SCENES = 8
const scenes: Uint8Array[] = []

/** Returns one of a few scenes, because drawing one takes long. Only the gap differs for each puzzle. */
function pickScene(): Uint8Array {
  if (scenes.length === SCENES)
    return scenes[randomInt(SCENES)]
  const scene = draw(WIDTH, HEIGHT, createLandscape())
  scenes.push(scene)
  return scene
}

const offsetOf = (x: number, y: number) => (y * SCALE * WIDTH + x) * SCALE * 4

export async function drawPuzzle() {
  const left = SIZE + 24 + randomInt(WIDTH - 2 * SIZE - 40)
  const top = 8 + randomInt(HEIGHT - SIZE - 16)
  const scene = pickScene()
  const under = (x: number, y: number): Colour => {
    const at = offsetOf(x + left, y + top)
    return [scene[at], scene[at + 1], scene[at + 2]]
  }
  const gap = draw(SIZE, SIZE, (x, y) => partAt(x, y) ? mix(under(x, y), partAt(x, y) === EDGE ? WHITE : SHADE, 0.55) : under(x, y))
  const piece = draw(SIZE, SIZE, (x, y) => partAt(x, y) ? mix(under(x, y), WHITE, partAt(x, y) === EDGE ? 0.85 : 0.06) : [0, 0, 0, 0])
  const picture = scene.slice()
  const rowBytes = SIZE * SCALE * 4
  for (let row = 0; row < SIZE * SCALE; row++)
    picture.set(gap.subarray(row * rowBytes, (row + 1) * rowBytes), offsetOf(left, top + row / SCALE))
  return { left, top, picture: await addressOf(picture, WIDTH, HEIGHT), piece: await addressOf(piece, SIZE, SIZE) }
}
