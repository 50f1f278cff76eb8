/** The colours in which goods are sold, with their names. Picture names contain a colour's index in this list. */
export const COLOURS = [
  ['雾霾蓝', '#7C9FC4'],
  ['墨绿', '#2F6B57'],
  ['奶油白', '#EFE6D6'],
  ['焦糖棕', '#BE7B46'],
  ['樱花粉', '#EFA3B0'],
  ['曜石黑', '#3D434D'],
  ['柠檬黄', '#F1C645'],
  ['砖红', '#C75A44'],
  ['薄荷绿', '#86CDB0'],
  ['香芋紫', '#A08DC8'],
] as const

function mix(colour: string, other: string, share: number): string {
  const parts = (text: string) => [1, 3, 5].map(at => Number.parseInt(text.slice(at, at + 2), 16))
  const [one, two] = [parts(colour), parts(other)]
  return `#${one.map((value, at) => Math.round(value + (two[at] - value) * share).toString(16).padStart(2, '0')).join('')}`
}

export const lighten = (colour: string, share: number) => mix(colour, '#ffffff', share)
export const darken = (colour: string, share: number) => mix(colour, '#221a2b', share)

/** The colours and gradients for drawing one article, lit from the left */
export interface Paint {
  colour: string
  /** Gradients of the article's colour, as `url(#…)`; `deep` is darker and `pale` lighter than `main`. */
  main: string
  deep: string
  pale: string
  /** A light shade of the article's colour without a gradient, for lines */
  tint: string
  steel: string
  wood: string
  line: string
}

const surface = (id: string, stops: string[], turn = '') =>
  `<linearGradient id="${id}" x1="0" y1="0" x2="1" y2="0"${turn}>${stops.map((colour, at) => `<stop offset="${(at / (stops.length - 1)).toFixed(2)}" stop-color="${colour}"/>`).join('')}</linearGradient>`

/**
 * Creates what is needed to draw an article in one colour. `name` starts the gradients' ids, which must differ between
 * the drawings of one picture.
 */
export function createPaint(colour: string, name = 'a'): { defs: string, paint: Paint } {
  const fill = (part: string) => `url(#${name}${part})`
  return {
    defs: surface(`${name}m`, [lighten(colour, 0.22), lighten(colour, 0.06), colour, darken(colour, 0.2)])
      + surface(`${name}d`, [darken(colour, 0.12), darken(colour, 0.22), darken(colour, 0.38)])
      + surface(`${name}p`, [lighten(colour, 0.72), lighten(colour, 0.55), lighten(colour, 0.36)])
      + surface(`${name}s`, ['#F4F6F8', '#C9D0D8', '#EDF0F3', '#98A2AE'])
      + surface(`${name}w`, ['#DDB184', '#C8945F', '#A87443']),
    paint: { colour, main: fill('m'), deep: fill('d'), pale: fill('p'), tint: lighten(colour, 0.6), steel: fill('s'), wood: fill('w'), line: darken(colour, 0.4) },
  }
}

export type Drawing = (paint: Paint) => string
