/*
 * Draws pictures of goods as SVG, entirely from a file name that holds the kind, colour, view and
 * background. `createGoodsPictureName` writes such names and `drawGoodsPicture` reads them back,
 * picks the drawing function and passes it to one of the `VIEWS`. Each view creates its paint,
 * whose `defs` must go into the same SVG as the drawing. Names hold positions in lists, so
 * reordering a list changes what existing names show.
 */
import type { Drawing, Paint } from './paint'
import { clothes } from './clothes'
import { desk } from './desk'
import { electronics } from './electronics'
import { food } from './food'
import { home } from './home'
import { kitchen } from './kitchen'
import { outdoors } from './outdoors'
import { COLOURS, createPaint, darken, lighten } from './paint'

/**
 * The groups share one namespace: if two had the same key, the later one would win. Keys must
 * consist of lowercase letters, or the pattern in `drawGoodsPicture` won't match them.
 */
const things = { ...outdoors, ...clothes, ...home, ...kitchen, ...electronics, ...food, ...desk }
export type GoodsKind = keyof typeof things

/**
 * A name has one digit for the background, so more than ten couldn't be addressed.
 */
const BACKGROUNDS = ['#DCE7F0', '#E8E2D6', '#E3ECE4', '#F3E0DC', '#E5E1F0', '#F4EBCF', '#D9E9E6', '#EFE3D3'] as const

/**
 * The height is a seventh of the width: 128 gives 18.3.
 */
const shadow = (x: number, width: number, y = 325) => `<ellipse cx="${x}" cy="${y}" rx="${width}" ry="${(width / 7).toFixed(1)}" fill="#2A1F33" opacity=".17"/>`

/** Draws a plain background that is brighter in the middle. */
const studio = (ground: string) => `<radialGradient id="ground" cx=".5" cy=".42" r=".75"><stop stop-color="${lighten(ground, 0.62)}"/><stop offset="1" stop-color="${ground}"/></radialGradient><rect width="400" height="400" fill="url(#ground)"/>`

/**
 * The shadow is inside the group, so it moves and scales with the thing.
 */
const draw = (thing: Drawing, paint: Paint, x = 0, y = 0, size = 1) =>
  `<g transform="translate(${x} ${y}) scale(${size})">${shadow(200, 128)}${thing(paint)}</g>`

/**
 * Draw goods alone, close up, in several colours, on a table, and as the header of a description, in the order of
 * `VIEW`.
 */
const VIEWS: ((thing: Drawing, colour: number, ground: string) => string)[] = [
  (thing, colour, ground) => {
    const { defs, paint } = createPaint(COLOURS[colour][1])
    // The scale and shift keep the thing centred: 200 * 1.14 - 28 = 200.
    return studio(ground) + defs + draw(thing, paint, -28, -36, 1.14)
  },
  (thing, colour, ground) => {
    const { defs, paint } = createPaint(COLOURS[colour][1])
    // `draw` isn't used, as its shadow would be out of sight: y 325 would land at 325 * 1.85 - 120
    // = 481, below the 400 of the picture.
    return `${studio(darken(ground, 0.05)) + defs}<g transform="translate(-170 -120) scale(1.85)">${thing(paint)}</g>`
  },
  (thing, colour, ground) => studio(ground) + [[3, 26, 104, 0.54], [6, 178, 104, 0.54], [0, 86, 132, 0.58]].map(([turn, x, y, size], at) => {
    // Three sets of `defs` share one SVG, where ids must be unique, so each copy passes its own
    // letter. The requested colour has turn 0 and comes last, in front of the others.
    const { defs, paint } = createPaint(COLOURS[(colour + turn) % COLOURS.length][1], `abc`[at])
    return defs + draw(thing, paint, x, y, size)
  }).join(''),
  (thing, colour, ground) => {
    const { defs, paint } = createPaint(COLOURS[colour][1])
    // The table begins at y 296. The shadow lands on it, at 325 * 0.78 + 62 = 315.5.
    return `<rect width="400" height="400" fill="${lighten(ground, 0.25)}"/><path d="M20 0h150L70 300H-90zM210 0h70L180 300h-70z" fill="#fff" opacity=".38"/><rect y="296" width="400" height="104" fill="#C99A6B"/><path d="M0 296h400v9H0z" fill="#E3BB8E"/><path d="M0 340q120-8 400 4M0 372q200 6 400-6" stroke="#B4834F" stroke-width="3" fill="none" opacity=".5"/>
<g transform="translate(352 150)"><path d="M-6 146C-60 90-52 30-20-6 0 40 0 96-6 146zM-2 146C-10 80 10 30 50 14 54 70 34 120-2 146z" fill="#7DB38A" opacity=".75"/></g>${defs}${draw(thing, paint, 48, 62, 0.78)}`
  },
  (thing, colour, ground) => {
    const { defs, paint } = createPaint(COLOURS[colour][1])
    return `<rect width="400" height="400" fill="${ground}"/><circle cx="200" cy="200" r="164" fill="${lighten(COLOURS[colour][1], 0.62)}"/><circle cx="200" cy="200" r="130" fill="${lighten(COLOURS[colour][1], 0.78)}"/>${defs}${draw(thing, paint, 52, 46, 0.74)}`
  },
]
/**
 * The numbers are positions in `VIEWS`, so both must change together.
 */
export const VIEW = { alone: 0, near: 1, several: 2, placed: 3, head: 4 } as const

/** Returns the file name of a drawn picture in the folder "goods", such as "mug-2-0-2.png". */
export const createGoodsPictureName = (kind: GoodsKind, colour: number, shot: number = VIEW.alone, ground = colour) =>
  `${kind}-${colour % COLOURS.length}-${shot}-${ground % BACKGROUNDS.length}.png`

export function drawGoodsPicture(name: string): string | undefined {
  // "mug-2-0-2.png" gives colour 2, view 0 (alone) and background 2, '#E3ECE4'. If the name
  // doesn't match, `kind` and the numbers are undefined.
  const [, kind, ...numbers] = /^([a-z]+)-(\d)-(\d)-(\d)\.png$/.exec(name) ?? []
  const thing = Object.hasOwn(things, kind ?? '') ? things[kind as GoodsKind] : undefined
  const [colour, shot, ground] = numbers.map(Number)
  // Undefined lets the caller go on to other kinds of names, such as those of scenes.
  if (!thing || !VIEWS[shot] || !BACKGROUNDS[ground])
    return undefined
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 400">${VIEWS[shot](thing, colour, BACKGROUNDS[ground])}</svg>`
}
