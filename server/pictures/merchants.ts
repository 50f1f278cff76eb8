/** Draws shop fronts, interiors, logos and banners for merchants. The same file name always gives the same picture. */
type Pick = <T>(list: readonly T[], turn: number) => T

/**
 * Depends only on seed and turn, so asking again with the same turn and list gives the same item.
 * Different turns make the choices for one seed vary separately. Seed 7 with turn 2 and six walls:
 * 3.5 + 14 = 17.5, rounded down to 17, and 17 % 6 = 5, the last wall. The turn must not be 0 and
 * the seed not negative.
 */
const createPicker = (seed: number): Pick => (list, turn) => list[Math.floor(seed / turn + seed * turn) % list.length]

/** Symbols for the shop signs, by type of merchant; each is 48 by 48, with its centre at 0, 0. */
const SIGNS = [
  // Restaurant: a bowl with chopsticks
  '<path d="M-20-2h40c0 14-8 20-20 20S-20 12-20-2z"/><path d="M4-4L16-22M10-4L22-20" fill="none" stroke-width="3"/><path d="M-12-8q-4-6 0-12M-3-8q-4-6 0-12" fill="none" stroke-width="2.6"/>',
  // Café: a cup
  '<path d="M-18-8h28v14c0 8-6 12-14 12s-14-4-14-12z"/><path d="M10-4c12-2 12 12 0 12" fill="none" stroke-width="3.4"/><path d="M-10-13q-4-5 0-9M-2-13q-4-5 0-9" fill="none" stroke-width="2.6"/>',
  // Supermarket: a basket
  '<path d="M-20-4h40l-5 22h-30z"/><path d="M-12-4L-4-20M12-4L4-20" fill="none" stroke-width="3.4"/>',
  // Bookshop: a book
  '<path d="M-20-14q10-5 19 1v29q-9-6-19-1zM20-14q-10-5-19 1v29q9-6 19-1z"/>',
  // Pharmacy: a cross
  '<path d="M-6-18H6v12h12V6H6v12H-6V6h-12V-6h12z"/>',
  // Hotel: a bed
  '<path d="M-22-12h5v14h39v14h-5V9h-34v7h-5z"/><rect x="-13" y="-8" width="13" height="8" rx="4"/><rect x="3" y="-8" width="18" height="8" rx="4"/>',
  // Gym: a dumbbell
  '<rect x="-22" y="-10" width="7" height="20" rx="2"/><rect x="-13" y="-14" width="7" height="28" rx="2"/><rect x="6" y="-14" width="7" height="28" rx="2"/><rect x="15" y="-10" width="7" height="20" rx="2"/><rect x="-8" y="-3" width="16" height="6"/>',
] as const

/**
 * The stroke width of 0 keeps solid shapes without an outline; the parts drawn as lines set a
 * width of their own. As symbols are centred on 0, 0, x and y are the centre of the result.
 */
const sign = (kind: number, x: number, y: number, size: number, colour = '#fff') =>
  `<g transform="translate(${x} ${y}) scale(${size})" fill="${colour}" stroke="${colour}" stroke-width="0" stroke-linecap="round">${SIGNS[kind]}</g>`

const COLOURS = ['#D9573F', '#2F8F73', '#3E6FB0', '#E08A2E', '#7A5BA8', '#B5476B', '#2E8AA3', '#8A6A45'] as const
const WALLS = ['#F3E3CF', '#E4E9E4', '#F5DDD3', '#DFE6EE', '#EFE6F3', '#F2ECC9'] as const
const SKIES = ['#CFE8F5', '#FCE6D2', '#DDEEE6'] as const

const times = (count: number, draw: (at: number) => string) => Array.from({ length: count }, (_, at) => draw(at)).join('')

/**
 * The pot's bottom is at y, so y is the ground on which the plant stands; the leaves reach 68
 * above it before scaling.
 */
const plant = (x: number, y: number, size: number, pot: string) => `<g transform="translate(${x} ${y}) scale(${size})"><path d="M-12-18h24l-4 18H-8z" fill="${pot}"/><path d="M0-18C-20-28-18-50-4-58 0-44 2-32 0-18zM0-18C18-26 22-46 12-56 2-44-2-32 0-18zM0-18C-4-40 0-58 6-68 12-52 8-32 0-18z" fill="#4E9B66"/></g>`

/**
 * Ten stripes alternate between the shop's colour and cream, and each ends in a half circle. A
 * width of 328 gives stripes of 32.8, whose lowest point is 30 + 16.4 = 46.4 below y.
 */
function awning(x: number, y: number, width: number, colour: string): string {
  const stripe = width / 10
  return `${times(10, at => `<path d="M${x + at * stripe} ${y}h${stripe}v30a${stripe / 2} ${stripe / 2} 0 0 1-${stripe} 0z" fill="${at % 2 ? '#FFF8EE' : colour}"/>`)
  }<rect x="${x}" y="${y}" width="${width}" height="7" fill="#000" opacity=".1"/>`
}

/** Draws goods that suit the type of merchant, for shop windows and shelves. */
function wares(kind: number, pick: Pick, x: number, y: number): string {
  // Steps of 3 through eight colours meet each colour once before repeating, so neighbouring goods
  // differ. The seed only shifts the start: with a shift of 2 the indexes are 2, 5, 0, 3 and so
  // on.
  const colour = (at: number) => COLOURS[(at * 3 + pick([0, 1, 2, 3, 4], 3)) % COLOURS.length]
  // Kinds are indexes in SIGNS, so a change of order there must be repeated in these branches. The
  // goods stand on y: the varying height of a book is both subtracted from its top and added to
  // its height.
  if (kind === 3)
    return times(11, at => `<rect x="${x + at * 11}" y="${y - 30 - (at * 7) % 12}" width="9" height="${30 + (at * 7) % 12}" rx="1.5" fill="${colour(at)}"/>`)
  if (kind === 5)
    return `<rect x="${x + 6}" y="${y - 22}" width="112" height="16" rx="6" fill="#fff"/><rect x="${x + 6}" y="${y - 14}" width="112" height="14" fill="${colour(1)}"/><rect x="${x + 12}" y="${y - 34}" width="32" height="14" rx="6" fill="#fff"/>`
  if (kind === 6)
    return times(3, at => `<circle cx="${x + 20 + at * 42}" cy="${y - 15}" r="15" fill="${colour(at)}"/><circle cx="${x + 20 + at * 42}" cy="${y - 15}" r="5" fill="#fff" opacity=".6"/>`)
  if (kind === 1 || kind === 0)
    return times(4, at => `<path d="M${x + 4 + at * 30} ${y - 20}h22c0 14-4 20-11 20s-11-6-11-20z" fill="${colour(at)}"/><ellipse cx="${x + 15 + at * 30}" cy="${y - 20}" rx="11" ry="3.4" fill="#fff" opacity=".75"/>`)
  // Serves the kinds without a branch above, 2 and 4, with packages that are 26 and 35 high by
  // turns.
  return times(5, at => `<rect x="${x + 2 + at * 25}" y="${y - 26 - (at % 2) * 9}" width="19" height="${26 + (at % 2) * 9}" rx="4" fill="${colour(at)}"/><rect x="${x + 5 + at * 25}" y="${y - 16}" width="13" height="7" rx="2" fill="#fff" opacity=".8"/>`)
}

function front(kind: number, pick: Pick): string {
  // The interior uses the same turns for these three, and the logo uses turn 1 too, so one kind
  // and seed give a merchant matching colours in all views.
  const [colour, wall, other] = [pick(COLOURS, 1), pick(WALLS, 2), pick(COLOURS, 5)]
  const left = pick([true, false], 3)
  // The window is 172 wide and the door 84, so they never overlap: 58 to 230 beside 252 to 336, or
  // 170 to 342 beside 62 to 146.
  const [window, door] = left ? [58, 252] : [170, 62]
  // Later shapes cover earlier ones. The awning therefore follows the window and door, whose tops
  // it overlaps, and the pavement follows the door to cover its foot. One plant fills the gap
  // between window and door, and the other stands on the door's outer side.
  return `<rect width="400" height="300" fill="${pick(SKIES, 7)}"/><rect x="20" y="14" width="360" height="250" fill="${wall}"/>${
    times(4, at => `<rect x="${48 + at * 82}" y="28" width="52" height="40" rx="3" fill="#fff" opacity=".75"/><path d="M${74 + at * 82} 28v40M${48 + at * 82} 48h52" stroke="${wall}" stroke-width="3"/>`)
  }<rect x="36" y="84" width="328" height="52" rx="6" fill="${colour}"/>${sign(kind, 200, 110, 0.86)
  }<path d="M70 110h82M248 110h82" stroke="#fff" stroke-width="5" stroke-linecap="round" opacity=".5"/>
<rect x="${window}" y="158" width="172" height="92" rx="4" fill="#5B4636"/><rect x="${window + 6}" y="164" width="160" height="80" fill="#FFEFC7"/><path d="M${window + 20} 164h34l-30 80H${window + 6}v-44z" fill="#fff" opacity=".5"/>
${wares(kind, pick, window + 20, 240)}<rect x="${door}" y="152" width="84" height="112" rx="4" fill="#5B4636"/><rect x="${door + 8}" y="160" width="68" height="96" fill="#CDE6E8"/><path d="M${door + 14} 168h20l-14 80h-6z" fill="#fff" opacity=".6"/><rect x="${door + 64}" y="204" width="5" height="20" rx="2.5" fill="#F0C15C"/>
${awning(36, 134, 328, colour)}<rect y="262" width="400" height="38" fill="#C9C4BC"/><path d="M0 262h400v5H0z" fill="#fff" opacity=".5"/><path d="M60 268L44 300M160 268l-6 32M250 268l8 32M340 268l18 32" stroke="#B3ADA3" stroke-width="3"/>
${plant(left ? 244 : 156, 270, 0.78, other)}${plant(left ? 350 : 48, 272, 0.9, other)}`
}

function inside(kind: number, pick: Pick): string {
  const [colour, wall, other] = [pick(COLOURS, 1), pick(WALLS, 2), pick(COLOURS, 5)]
  // The cord starts at the top edge of the picture. The last path is the faint cone of light,
  // which widens from 44 to 124.
  const lamp = (x: number) => `<path d="M${x} 0v58" stroke="#5B4636" stroke-width="2.4"/><path d="M${x - 22} 78q4-22 22-22t22 22z" fill="${colour}"/><ellipse cx="${x}" cy="79" rx="13" ry="4" fill="#FFF3B8"/><path d="M${x - 22} 80h44l40 90H${x - 62}z" fill="#FFF3B8" opacity=".16"/>`
  // The goods get the board's top edge as their y, so they stand on it.
  const shelf = (y: number) => `<rect x="28" y="${y}" width="150" height="6" rx="2" fill="#A9764A"/>${wares(kind, pick, 40, y)}`
  const stool = (x: number) => `<path d="M${x - 12} 292l6-36M${x + 12} 292l-6-36" stroke="#5B4636" stroke-width="5" stroke-linecap="round"/><ellipse cx="${x}" cy="254" rx="24" ry="7" fill="${other}"/>`
  // Painted from wall to lamps, so that the light falls over everything else. The table carries
  // cups (kind 1) whatever the merchant sells. They are drawn at half size, and their base is at
  // 178 + 36 / 2 = 196, exactly the table's top.
  return `<rect width="400" height="300" fill="${wall}"/><rect y="232" width="400" height="68" fill="#C99A6B"/><path d="M0 250h400M0 276h400M90 232v18M230 232v18M340 232v18M40 250v26M170 250v26M300 250v26" stroke="#B4834F" stroke-width="2" opacity=".6"/>
<rect x="232" y="48" width="134" height="104" rx="5" fill="#fff"/><rect x="240" y="56" width="118" height="88" fill="${pick(SKIES, 7)}"/><path d="M299 56v88M240 100h118" stroke="#fff" stroke-width="6"/>${shelf(118)}${shelf(178)}
<rect x="196" y="196" width="190" height="10" rx="4" fill="#8A5A36"/><path d="M214 206v60M368 206v60" stroke="#8A5A36" stroke-width="9"/><g transform="translate(262 178) scale(.5)">${wares(1, pick, 0, 36)}</g>${stool(252)}${stool(326)}${plant(40, 262, 1.1, other)}${lamp(110)}${lamp(206)}${lamp(300)}`
}

function logo(kind: number, pick: Pick): string {
  const colour = pick(COLOURS, 1)
  // Scaled by 3.1, a 48 wide symbol measures about 149 and fits into the white disc of 236.
  return `<rect width="400" height="400" fill="${colour}"/><circle cx="200" cy="200" r="150" fill="#fff" opacity=".14"/><circle cx="200" cy="200" r="118" fill="#fff"/>${sign(kind, 200, 202, 3.1, colour)}`
}

/** Colours and symbols of the banners above the list of merchants: the best shop, news, and opening a shop */
const BANNERS = [
  ['#FFB347', '#F0643C', times(5, at => `<path transform="translate(${374 + at * 56} ${66 - Math.abs(at - 2) * -8}) scale(1.3)" d="M0-16l5 10 11 1.600-8 7.800 2 11L0 9.200-10 14.400l2-11-8-7.800L-5-6z" fill="#FFF1B8"/>`)],
  ['#5BB8E8', '#3E6FB0', '<g transform="translate(480 60) rotate(-6)"><rect width="120" height="96" rx="6" fill="#fff"/><rect x="12" y="12" width="44" height="34" fill="#9CC4E4"/><path d="M66 17h42M66 30h42M66 43h30M12 60h96M12 72h96M12 84h60" stroke="#B9C7D6" stroke-width="5"/></g>'],
  ['#45D6A6', '#0B8F68', '<g transform="translate(546 100)"><circle r="46" fill="#fff"/><path d="M-20 0h40M0-20v40" stroke="#0B8F68" stroke-width="9" stroke-linecap="round"/></g>'],
] as const

/**
 * Here `at` is also the type of merchant for the small shop front, and it sets the front's seed:
 * 3, 8 or 13. The nested svg scales the front from 400 by 300 to 276 by 207, and the clip path
 * rounds its corners.
 */
function banner(at: number): string {
  const [from, to, mark] = BANNERS[at]
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 686 220"><linearGradient id="ground" x1="0" y1="0" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient><rect width="686" height="220" fill="url(#ground)"/><circle cx="620" cy="-10" r="150" fill="#fff" opacity=".1"/><circle cx="560" cy="230" r="110" fill="#fff" opacity=".08"/>
<svg x="24" y="14" width="276" height="207" viewBox="0 0 400 300"><clipPath id="edge"><rect width="400" height="300" rx="22"/></clipPath><g clip-path="url(#edge)">${front(at, createPicker(at * 5 + 3))}</g></svg>${mark}</svg>`
}

/**
 * The keys are the first part of the file names, so renaming one changes which names are accepted.
 */
const DRAWINGS = { front, inside, head: logo }

/** Returns the file name of a drawn picture in the folder "merchants", such as "front-1-7.png". */
export const createMerchantPictureName = (view: keyof typeof DRAWINGS, kind: number, seed: number) => `${view}-${kind}-${seed}.png`

/**
 * Returns undefined for a name that stands for no picture, instead of throwing.
 */
export function drawMerchantPicture(name: string): string | undefined {
  // "front-1-7.png" gives view "front", kind 1 and seed 7; without the last number the seed is 0.
  // If nothing matches, the empty list leaves `view` undefined. Four digits limit the seeds to 0
  // to 9999.
  const [, view, first, second = '0'] = /^([a-z]+)-(\d)(?:-(\d{1,4}))?\.png$/.exec(name) ?? []
  // Banners are handled first because they have a size of their own and are not in DRAWINGS. A
  // number without a banner, such as 3, gives undefined.
  if (view === 'banner')
    return BANNERS[Number(first)] && banner(Number(first))
  // The own-property check matters because the pattern also lets through words such as
  // "constructor", which every object inherits. Kinds 7 to 9 match the pattern but have no sign.
  if (!view || !Object.hasOwn(DRAWINGS, view) || !SIGNS[Number(first)])
    return undefined
  const size = view === 'head' ? '0 0 400 400' : '0 0 400 300'
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${size}">${DRAWINGS[view as keyof typeof DRAWINGS](Number(first), createPicker(Number(second)))}</svg>`
}
