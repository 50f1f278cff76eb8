/** Eyes and mouths of the emoticons, for a face 100 wide */
const INK = '#4A2E22'
const line = (path: string, width = 3.4) => `<path d="${path}" fill="none" stroke="${INK}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`
/**
 * Draws the left eye at 32 and the right one at 68. `side` is -1 or 1, so that a drawing can
 * mirror its offsets.
 */
const both = (draw: (x: number, side: 1 | -1) => string) => draw(32, -1) + draw(68, 1)
const shine = (x: number, y: number, size: number) => `<circle cx="${x}" cy="${y}" r="${size}" fill="#fff"/>`
/**
 * The path is drawn for size 10, which leaves it unscaled.
 */
const heart = (x: number, y: number, size: number, colour = '#F2557B') =>
  `<path transform="translate(${x} ${y}) scale(${size / 10})" d="M0 9C-13 0-9-9-4-8-2-8-1-6 0-5 1-6 2-8 4-8 9-9 13 0 0 9z" fill="${colour}"/>`

/**
 * The highlight is up and to the right in both eyes, not mirrored, as if light came from one side.
 */
const round = (x: number, size = 5.4) => `<ellipse cx="${x}" cy="50" rx="${size}" ry="${size * 1.15}" fill="${INK}"/>${shine(x + 1.8, 47.6, size / 3)}`

export const EYES = {
  open: () => both(x => round(x)),
  happy: () => both(x => line(`M${x - 7} 52q7-9 14 0`)),
  asleep: () => both(x => line(`M${x - 7} 49q7 7 14 0`)),
  wide: () => both(x => `<circle cx="${x}" cy="49" r="9.5" fill="#fff" stroke="${INK}" stroke-width="2.6"/><circle cx="${x}" cy="49" r="3.6" fill="${INK}"/>`),
  // Enlarged eyes get a second highlight. The tears come from a second pass, 8 outside each eye's
  // centre, at 24 and 76.
  teary: () => both(x => `${round(x, 7.6)}${shine(x - 2, 53.5, 2)}`) + both((x, side) => `<path d="M${x + side * 8} 57c5 7 5 13 0 13s-5-6 0-13z" fill="#7CC4F2"/>`),
  // The brows slope down towards the nose: the left one runs from 23, 37 to 39, 43, and `side`
  // mirrors it for the right.
  angry: () => both((x, side) => round(x) + line(`M${x + side * 9} 37l${side * -16} 6`, 3.8)),
  loving: () => both(x => heart(x, 49, 10)),
  flat: () => both(x => line(`M${x - 8} 49h16`, 3.8)),
  wink: () => round(32) + line('M60 51q8-8 15-1'),
  // Both pupils move 4 to the right without mirroring, so that the eyes look the same way.
  aside: () => both(x => `<ellipse cx="${x}" cy="50" rx="8" ry="7.4" fill="#fff" stroke="${INK}" stroke-width="2.4"/><circle cx="${x + 4}" cy="50" r="3.6" fill="${INK}"/>`),
}

/**
 * The mouths are centred on x = 50, midway between the eyes, and stay below y = 59, so any of them
 * can be combined with any eyes.
 */
export const MOUTHS = {
  cat: () => line('M40 62q5 7 10 0 5 7 10 0', 3),
  smile: () => line('M42 62q8 8 16 0', 3),
  laugh: () => `<path d="M36 60h28c0 20-28 20-28 0z" fill="#9B3A34"/><path d="M42 71q8-7 16 0-8 6-16 0z" fill="#F58A8A"/>`,
  sad: () => line('M42 68q8-8 16 0', 3),
  gasp: () => `<ellipse cx="50" cy="68" rx="6" ry="8" fill="#9B3A34"/>`,
  flat: () => line('M42 65h16', 3),
  grumble: () => line('M39 67l5.5-4 5.5 4 5.5-4 5.5 4', 3),
  yum: () => `${line('M40 62q10 9 20 0', 3)}<path d="M53 65c0 10 10 8 8-1z" fill="#F58A8A"/>`,
}

/**
 * Letters are paths because the rasteriser loads no system fonts. The tiny last stroke of `mark`
 * becomes its dot through the round line ends.
 */
const text = { zzz: 'M0 0h9l-9 11h9', mark: 'M0 0v13M0 20v.5' }
const sign = (path: string, x: number, y: number, size: number, colour: string) =>
  `<path transform="translate(${x} ${y}) scale(${size})" d="${path}" fill="none" stroke="${colour}" stroke-width="3.4" stroke-linecap="round" stroke-linejoin="round"/>`

/** Decorations around an emoticon, in a picture 120 wide */
export const DECORATIONS = {
  nothing: () => '',
  hearts: () => heart(102, 24, 11) + heart(15, 34, 8, '#FF8FA8') + heart(84, 10, 6, '#FF8FA8'),
  sleep: () => sign(text.zzz, 92, 20, 1.1, '#6C8BD8') + sign(text.zzz, 106, 8, 0.75, '#9DB4EA'),
  surprise: () => sign(text.mark, 104, 14, 1.2, '#F2557B') + sign(text.mark, 114, 18, 0.9, '#FF8FA8'),
  anger: () => `<g transform="translate(92 14)" fill="none" stroke="#E5484D" stroke-width="3.6" stroke-linecap="round"><path d="M7 0q0 7-7 7M12 0q0 7 7 7M7 19q0-7-7-7M12 19q0-7 7-7"/></g>`,
  sweat: () => `<path d="M103 22c8 10 6 17 0 17s-8-7 0-17z" fill="#7CC4F2"/>`,
  // Each text holds x, y and size; a size of 9 scales the star to 0.9.
  sparks: () => ['102 26 9', '14 30 7', '24 12 5'].map((place) => {
    const [x, y, size] = place.split(' ').map(Number)
    return `<path transform="translate(${x} ${y}) scale(${size / 10})" d="M0-11Q2-2 11 0 2 2 0 11-2 2-11 0-2-2 0-11z" fill="#FFC53D"/>`
  }).join(''),
  // The shift of 5 to the left keeps the right ray inside the width of 120: it would otherwise end
  // at 121.
  sun: () => `<g transform="translate(-5 0)"><circle cx="102" cy="22" r="9" fill="#FFC53D"/><g stroke="#FFC53D" stroke-width="3" stroke-linecap="round"><path d="M102 6V3M102 41v-3M86 22h-3M121 22h-3M91 11l-2-2M113 33l2 2M113 11l2-2M91 33l-2 2"/></g></g>`,
  dots: () => '<g fill="#8C96A3"><circle cx="90" cy="20" r="3.2"/><circle cx="101" cy="20" r="3.2"/><circle cx="112" cy="20" r="3.2"/></g>',
  tick: () => '<circle cx="102" cy="26" r="13" fill="#09CB8F"/><path d="M96 26l5 5 8-9" fill="none" stroke="#fff" stroke-width="3.6" stroke-linecap="round" stroke-linejoin="round"/>',
}

/**
 * Eyes, mouth and decoration are keys of the tables above, so the compiler rejects a mood that
 * names a drawing which does not exist.
 */
export interface Mood {
  name: string
  eyes: keyof typeof EYES
  mouth: keyof typeof MOUTHS
  around?: keyof typeof DECORATIONS
  hands?: 'wave' | 'up' | 'bowl' | 'pray' | 'cheeks'
}
