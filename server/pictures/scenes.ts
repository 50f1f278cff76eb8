/** Draws photo-like scenes. The same kind and seed always give the same picture. */
type Random = (below: number) => number

/**
 * Each call advances the shared `state`, so the order of calls decides the picture. Adding,
 * removing or moving a call in a scene changes everything drawn from later numbers. Results start
 * at 0 and stay below `below`.
 */
function createRandom(seed: number): Random {
  // Sets the starting states of neighbouring seeds far apart.
  let state = seed * 7919
  return (below) => {
    // These are the steps of the mulberry32 generator. `| 0` wraps the sum to 32 bits, and
    // Math.imul multiplies in 32 bits, where a plain product would lose its low bits.
    state = (state + 0x6D2B79F5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // `>>> 0` makes the number unsigned before the division, so the fraction is at least 0 and
    // less than 1. Without it, half of the results would be negative.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32 * below
  }
}

/**
 * Uses up one random number. The result of `random` is less than the length, so the index is valid
 * for any list that isn't empty.
 */
const pick = <T>(list: readonly T[], random: Random): T => list[Math.floor(random(list.length))]
const times = (count: number, draw: (at: number) => string) => Array.from({ length: count }, (_, at) => draw(at)).join('')

const SKIES = [['#8FD3F4', '#E8F7EE'], ['#FFB88C', '#FFE9C9'], ['#7FB8E6', '#FDE7D3'], ['#B7A6E0', '#FFD9D0'], ['#9ADBC5', '#F6F3D8']] as const
/**
 * The gradient spans the rectangle, not the picture, so a lower sky still shows both colours in
 * full.
 */
const sky = ([top, low]: readonly [string, string], height = 300) =>
  `<linearGradient id="sky" x1="0" y1="0" x2="0" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${low}"/></linearGradient><rect width="400" height="${height}" fill="url(#sky)"/>`

const sun = (x: number, y: number, size: number, colour = '#FFF6D6') =>
  `<g fill="${colour}"><circle cx="${x}" cy="${y}" r="${size * 1.9}" opacity=".18"/><circle cx="${x}" cy="${y}" r="${size * 1.4}" opacity=".28"/><circle cx="${x}" cy="${y}" r="${size}"/></g>`
const cloud = (x: number, y: number, size: number) =>
  `<g transform="translate(${x} ${y}) scale(${size})" fill="#fff" opacity=".82"><ellipse cx="0" cy="0" rx="34" ry="10"/><circle cx="-10" cy="-8" r="11"/><circle cx="9" cy="-11" r="15"/></g>`

/** Draws a line of hills, filled down to the bottom edge. */
function ridge(base: number, height: number, colour: string, random: Random): string {
  // The phase shifts the waves by up to nearly a full turn, and `wave` stretches them, so that
  // ridges in one picture don't run in parallel.
  const [phase, wave] = [random(6), 70 + random(50)]
  // 41 points, 10 apart, reach from 0 to 400. The second, faster sine makes the outline less
  // regular. Together they move it at most 1.4 times `height` from `base`: with 150 and 26,
  // between 113.6 and 186.4.
  const points = Array.from({ length: 41 }, (_, at) => {
    const x = at * 10
    return `${x} ${(base - height * Math.sin(x / wave + phase) - height * 0.4 * Math.sin(x / wave * 2.7 + phase * 2)).toFixed(1)}`
  })
  return `<path d="M${points.join('L')}L400 300L0 300z" fill="${colour}"/>`
}

const pine = (x: number, y: number, size: number, colour: string) =>
  `<path transform="translate(${x} ${y}) scale(${size})" d="M-2 0h4v8h-4zM-13 0L0-17 13 0zM-10-10L0-26 10-10zM-7-20L0-34 7-20z" fill="${colour}"/>`

/** Draws a table in front of a wall, as the background for objects. */
function table(random: Random): string {
  // Wall and table top are picked as a pair, so that their colours suit each other.
  const [wall, top] = pick([['#FBE3D0', '#C98F62'], ['#DCEBE4', '#B98558'], ['#F6E9C8', '#A9764A'], ['#E3E6F5', '#C79A6D'], ['#F9DDDD', '#B5815A']] as const, random)
  // The slanted strip of light ends at 190, where the table begins.
  return `<rect width="400" height="300" fill="${wall}"/><path d="M${250 + random(40)} 0h90l-70 190h-90z" fill="#fff" opacity=".35"/><rect y="190" width="400" height="110" fill="${top}"/><rect y="190" width="400" height="8" fill="#fff" opacity=".18"/>`
}
/**
 * Belongs between the table and the object, since later shapes cover earlier ones.
 */
const shade = (x: number, y: number, width: number) => `<ellipse cx="${x}" cy="${y}" rx="${width}" ry="${width / 6}" fill="#3A2413" opacity=".22"/>`
const THINGS = ['#09CB8F', '#F06292', '#5B8DEF', '#FF8A65', '#7E57C2', '#FFB300', '#26A69A', '#E5716B'] as const

/**
 * Each method returns the content of a picture 400 wide and 300 high, painted from back to front.
 * The keys are also the names of the scenes.
 */
const scenes = {
  hills(random: Random) {
    // The shades go from pale to dark, and the ridges use them in this order, so that distant
    // hills look hazy.
    const greens = pick([['#A9D8B8', '#6FBF92', '#3F9A70', '#22704F'], ['#C9C2E3', '#9A8FC9', '#6E63A8', '#463D7C'], ['#BFDDE8', '#86BBD0', '#4E8FAE', '#2B6482']], random)
    // The four ridges have bases at 150, 188, 226 and 264, and each covers the lower part of the
    // one before. The pines come last, in front of them all.
    return sky(pick(SKIES, random)) + sun(70 + random(260), 60 + random(40), 20) + cloud(60 + random(280), 40 + random(40), 0.9)
      + greens.map((green, at) => ridge(150 + at * 38, 26 - at * 3, green, random)).join('')
      + times(7, at => pine(20 + at * 58 + random(24), 272 + random(16), 0.9 + random(0.6), '#174F39'))
  },
  sea(random: Random) {
    const evening = random(2) < 1
    // Kept in a variable because the glints on the water must lie below the sun.
    const x = 120 + random(160)
    // The evening sun reaches down to 132 + 24 = 156. The water starts at 150 and is painted
    // later, so the sun seems to be setting. It also overlaps the sky, which ends at 160, and so
    // leaves no gap.
    return `${sky(evening ? ['#F58F7C', '#FFE0A8'] : ['#7CC9F0', '#E3F6FB'], 160) + sun(x, evening ? 132 : 62, 24, evening ? '#FFF0BF' : '#FFFBE6')
      + (evening ? '' : cloud(90, 52, 1) + cloud(310, 80, 0.8))
    }<rect y="150" width="400" height="150" fill="${evening ? '#C9657A' : '#2E9BC4'}"/>${
      times(13, at => `<rect x="${x - 30 + random(40) - at * 2}" y="${158 + at * 7}" width="${24 + random(40)}" height="2.6" rx="1.3" fill="#fff" opacity="${evening ? 0.5 : 0.3}"/>`)
    }<path d="M0 246q60-14 130 0t140 2 130-8v60H0z" fill="#fff" opacity=".75"/><path d="M0 256q70-12 140 0t130 2 130-8v50H0z" fill="#F3D9A6"/>`
    + `<g transform="translate(${60 + random(260)} 190)" fill="#fff"><path d="M-18 2h38l-8 11h-22z"/><path d="M2-34v33h18z"/><path d="M-2-26v25h-13z" opacity=".8"/></g>`
  },
  city(random: Random) {
    const lit = ['#FFE08A', '#FFF3C4', '#FFC46B']
    // The counts of rows and columns keep the windows inside the block: 50 by 100 gives 3 columns
    // and 5 rows. Each window takes one random number, and the roughly 55% that are lit take a
    // second for their colour.
    const block = (x: number, width: number, height: number, colour: string) =>
      `<rect x="${x}" y="${300 - height}" width="${width}" height="${height}" fill="${colour}"/>${times(Math.floor(height / 18), row => times(Math.floor(width / 13), column =>
        random(1) < 0.55 ? `<rect x="${x + 6 + column * 12}" y="${308 - height + row * 18}" width="6" height="9" rx="1" fill="${pick(lit, random)}" opacity=".9"/>` : ''))}`
    // The farther row of houses is translucent and comes before the nearer one. Its houses are 200
    // high and start at 170 or above, so they always reach the bottom edge.
    return sky(['#1E2A56', '#B56B8C']) + sun(60 + random(280), 56, 16, '#FFF4D2')
      + times(26, () => `<circle cx="${random(400).toFixed(0)}" cy="${random(130).toFixed(0)}" r="${(0.7 + random(1)).toFixed(1)}" fill="#fff" opacity=".8"/>`)
      + times(9, at => `<rect x="${at * 46 - 6}" y="${170 - random(60)}" width="40" height="200" fill="#4A3F74" opacity=".7"/>`)
      + times(7, at => block(at * 60 - 8, 44 + Math.floor(random(12)), 70 + random(110), pick(['#2A2350', '#332A5E', '#241E48'], random)))
  },
  field(random: Random) {
    const petals = pick([['#F48FB1', '#F06292', '#FCE4EC'], ['#FFD54F', '#FFB300', '#FFF3C4'], ['#B39DDB', '#9575CD', '#EDE7F6']], random)
    // The petal colour is picked inside, so the flowers in one field vary within the chosen group
    // of three.
    const flower = (x: number, y: number, size: number) => `<g transform="translate(${x} ${y}) scale(${size})"><path d="M0 0v22" stroke="#3F8F55" stroke-width="2.4"/><g fill="${pick(petals, random)}"><circle cx="0" cy="-6" r="5"/><circle cx="6" cy="-1" r="5"/><circle cx="4" cy="6" r="5"/><circle cx="-4" cy="6" r="5"/><circle cx="-6" cy="-1" r="5"/></g><circle r="3.6" fill="#FFF1B8"/></g>`
    // Only the first three skies are used here. The flowers are painted from far to near: y grows
    // from 196 to about 296 and the size from 0.35 to about 1.33, so that nearer ones overlap
    // those behind.
    return `${sky(pick(SKIES.slice(0, 3), random)) + cloud(80 + random(60), 50, 1.1) + cloud(270 + random(60), 78, 0.9)
      + ridge(170, 16, '#A5D6A7', random) + ridge(196, 10, '#81C784', random)}<rect y="200" width="400" height="100" fill="#66BB6A"/>${
      times(60, at => flower(random(400), 196 + at * 1.7, 0.35 + at / 60))}`
  },
  autumn(random: Random) {
    const leaves = ['#F4A63A', '#E8743B', '#D9512C', '#F2C14E']
    // The foot of the trunk is at x, y, so trees of different sizes stand on the ground.
    const tree = (x: number, y: number, size: number) => {
      const colour = pick(leaves, random)
      return `<g transform="translate(${x} ${y}) scale(${size})"><path d="M-4 0l2-46h4l2 46z" fill="#7A4B2E"/><g fill="${colour}"><circle cx="0" cy="-66" r="28"/><circle cx="-20" cy="-50" r="20"/><circle cx="20" cy="-50" r="21"/></g><circle cx="-8" cy="-72" r="12" fill="#fff" opacity=".16"/></g>`
    }
    // Two rows of trees line the path, spreading out and growing towards the viewer. The last pair
    // stands at 40 and 368, with y = 268 and size 1.18. The fallen leaves are scattered over
    // ground and trees at the end.
    return `${sky(['#BFE0EE', '#FFF0DC']) + ridge(176, 14, '#E9C28D', random)}<rect y="190" width="400" height="110" fill="#D9A35E"/><path d="M170 300L194 190h12l64 110z" fill="#F3E2C7"/>${
      times(5, at => tree(160 - at * 30, 204 + at * 16, 0.5 + at * 0.17))}${times(5, at => tree(240 + at * 32, 204 + at * 16, 0.5 + at * 0.17))
    }${times(40, () => `<ellipse cx="${random(400).toFixed(0)}" cy="${(215 + random(80)).toFixed(0)}" rx="4" ry="2.4" fill="${pick(leaves, random)}"/>`)}`
  },
  coffee(random: Random) {
    // Picked before the table is drawn, so the cup's colour takes the first random number; moving
    // this line would change the pictures.
    const cup = pick(THINGS, random)
    // The handle comes before the cup, which covers its ends; rim, coffee and milk heart are then
    // stacked on top.
    return `${table(random) + shade(200, 258, 112)}<ellipse cx="200" cy="246" rx="104" ry="20" fill="#fff"/><ellipse cx="200" cy="243" rx="74" ry="12" fill="#E9EDF0"/>
<path d="M262 176c44-6 44 48-8 48" fill="none" stroke="${cup}" stroke-width="12"/><path d="M130 160h140c0 52-22 82-70 82s-70-30-70-82z" fill="${cup}"/>
<ellipse cx="200" cy="160" rx="70" ry="17" fill="#fff"/><ellipse cx="200" cy="161" rx="62" ry="13" fill="#8A5636"/><path d="M200 170c-26-10-20-18-10-17 6 0 10 4 10 5 0-1 4-5 10-5 10-1 16 7-10 17z" fill="#F3DDC2"/>
<g fill="none" stroke="#fff" stroke-width="6" stroke-linecap="round" opacity=".7"><path d="M178 132q-10-14 0-28t0-28M222 132q-10-14 0-28t0-28"/></g>`
  },
  noodles(random: Random) {
    const bowl = pick(['#D94F3D', '#3E6FB0', '#2F8F73', '#E08A2E'], random)
    // The rim, soup, noodles and toppings lie over the bowl in this order, and the chopsticks come
    // last. Only the colours of bowl and table and the strip of light vary.
    return `${table(random) + shade(200, 262, 130)}<path d="M76 164h248c0 62-48 94-124 94S76 226 76 164z" fill="${bowl}"/><path d="M92 188q108 26 216 0" fill="none" stroke="#fff" stroke-width="5" opacity=".5"/>
<ellipse cx="200" cy="164" rx="124" ry="34" fill="#fff"/><ellipse cx="200" cy="165" rx="113" ry="28" fill="#E9A04B"/>
<g fill="none" stroke="#FFE9AE" stroke-width="7" stroke-linecap="round"><path d="M110 166q30-18 60 0t60-4 54 6M122 178q30-14 56 0t60-2 44-2M130 154q26-12 50 0t60-6 34 6"/></g>
<ellipse cx="158" cy="156" rx="26" ry="14" fill="#fff"/><ellipse cx="159" cy="156" rx="13" ry="8" fill="#FFB300"/><g fill="#4CAF50"><circle cx="222" cy="152" r="5"/><circle cx="238" cy="162" r="5"/><circle cx="212" cy="172" r="5"/><circle cx="252" cy="150" r="4"/></g>
<path d="M262 176l84-112M276 180l84-108" stroke="#8A4B2A" stroke-width="6" stroke-linecap="round"/>`
  },
  fruit(random: Random) {
    // Highlight and stalk are derived from the size, so a ball can be resized without adjusting
    // them.
    const ball = (x: number, y: number, size: number, colour: string) => `<circle cx="${x}" cy="${y}" r="${size}" fill="${colour}"/><circle cx="${x - size / 3}" cy="${y - size / 3}" r="${size / 4}" fill="#fff" opacity=".45"/><path d="M${x} ${y - size + 2}q2-10 10-12" fill="none" stroke="#6B4A2B" stroke-width="3.4" stroke-linecap="round"/>`
    const colours = ['#FF8A3D', '#E5483D', '#FFC53D', '#8BC34A', '#F48FB1']
    // Three fruits lie behind four others. The basket is painted last and hides everything below
    // 200 in its middle, so about half of each front fruit shows.
    return `${table(random) + shade(200, 266, 130) + times(3, at => ball(140 + at * 60, 170 - (at % 2) * 14, 32, pick(colours, random))) + times(4, at => ball(112 + at * 58, 198, 31, pick(colours, random)))
    }<path d="M70 206h260c-6 40-56 58-130 58S76 246 70 206z" fill="#C98B4E"/><path d="M76 222h248M88 238h224M112 252h176" stroke="#A86D35" stroke-width="4"/><rect x="64" y="200" width="272" height="12" rx="6" fill="#DDA263"/>`
  },
  books(random: Random) {
    const stack = times(5, (at) => {
      // Width and offset differ for each book, which makes the stack look uneven. Books are 24
      // high and 25 apart, counted upwards from the table.
      const [width, x] = [150 + random(50), 100 + random(26)]
      return `<rect x="${x}" y="${232 - at * 25}" width="${width}" height="24" rx="4" fill="${pick(THINGS, random)}"/><rect x="${x + width - 12}" y="${235 - at * 25}" width="14" height="18" rx="2" fill="#FFF8E7"/><rect x="${x + 14}" y="${241 - at * 25}" width="46" height="5" rx="2.5" fill="#fff" opacity=".6"/>`
    })
    return `${table(random) + shade(190, 260, 120) + stack}<path d="M300 256c-16 0-20-24-20-40h60c0 16-4 40-20 40z" fill="${pick(THINGS, random)}"/><path d="M310 216c-26-16-22-50-4-66 4 22 10 34 4 66zM312 216c30-8 36-34 28-54-18 10-28 26-28 54z" fill="#4FA66A"/>`
  },
  plant(random: Random) {
    const pot = pick(THINGS, random)
    const leaf = (turn: number, size: number, colour: string) => `<path transform="translate(200 190) rotate(${turn}) scale(${size})" d="M0 0C-30-40-26-96 0-128 26-96 30-40 0 0z" fill="${colour}"/><path transform="translate(200 190) rotate(${turn}) scale(${size})" d="M0-6V-108" stroke="#fff" stroke-opacity=".35" stroke-width="3"/>`
    // The outer leaves come first and the upright ones over them, each turned by up to 8 degrees
    // more. They all grow from 200, 190, a point that the pot's rim hides because it is painted
    // afterwards.
    return `${table(random) + shade(200, 262, 76) + [-68, 66, -42, 44, -18, 20].map((turn, at) => leaf(turn + random(8), 0.92 + random(0.22), ['#2E7D4F', '#3B9460', '#4CAF73', '#62BE85'][at % 4])).join('')
    }<path d="M142 186h116l-14 74h-88z" fill="${pot}"/><rect x="134" y="178" width="132" height="20" rx="6" fill="${pot}"/><rect x="134" y="178" width="132" height="20" rx="6" fill="#fff" opacity=".25"/>`
  },
  bag(random: Random) {
    const colour = pick(THINGS, random)
    // The handle ends at 150, below the bag's top edge at 142, so the body covers its ends.
    return `${table(random) + shade(200, 264, 96)}<path d="M156 150c0-74 88-74 88 0" fill="none" stroke="${colour}" stroke-width="11"/><path d="M116 142h168l16 118H100z" fill="${colour}"/><path d="M116 142h168l4 30H112z" fill="#000" opacity=".1"/>
<rect x="150" y="184" width="100" height="52" rx="10" fill="#fff" opacity=".24"/><circle cx="200" cy="172" r="9" fill="#FFE7A8"/>`
  },
  lamp(random: Random) {
    const colour = pick(THINGS, random)
    // The light is painted before the stand and the shade, so that it appears behind them.
    return `${table(random) + shade(200, 258, 66)}<path d="M150 128l-86 66h272l-86-66z" fill="#FFF3C4" opacity=".6"/><path d="M194 126h12v122h-12z" fill="#6B5A4B"/><ellipse cx="200" cy="250" rx="52" ry="10" fill="#6B5A4B"/><path d="M164 56h72l30 74H134z" fill="${colour}"/><path d="M164 56h20l-16 74h-34z" fill="#fff" opacity=".25"/>`
  },
  shoes(random: Random) {
    const colour = pick(THINGS, random)
    const shoe = (x: number, y: number) => `<g transform="translate(${x} ${y})"><path d="M0 8c14 6 30 4 40-10 8 18 34 36 78 42 20 3 26 14 24 26H-4C-8 44-4 24 0 8z" fill="${colour}"/><path d="M-6 62h150c2 12-4 18-14 18H4C-4 80-8 72-6 62z" fill="#fff"/><path d="M48 14l14-10M62 24l13-10M78 32l12-10" stroke="#fff" stroke-width="5" stroke-linecap="round"/><path d="M0 40q40 18 90 14" fill="none" stroke="#fff" stroke-width="6" opacity=".7"/></g>`
    // The farther shoe comes first, so that the nearer one overlaps it.
    return table(random) + shade(200, 264, 130) + shoe(150, 146) + shoe(92, 178)
  },
}

export type SceneName = keyof typeof scenes
/**
 * The cast is needed because Object.keys returns plain strings. The order is that of the methods
 * above, so a new scene in the middle shifts the positions of those after it.
 */
export const SCENES = Object.keys(scenes) as SceneName[]

/** Number of variants of each scene. Without a limit, anybody could fill the cache by requesting new numbers. */
const VARIANTS = 100

/**
 * `>>> 0` turns negative or fractional seeds into whole numbers from 0 up, and the remainder
 * limits them to 0 to 99. Seeds 7 and 107 thus give the same SVG, and -1 becomes 4294967295, which
 * gives variant 95.
 */
export const drawScene = (name: SceneName, seed: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 300">${scenes[name](createRandom((seed >>> 0) % VARIANTS))}</svg>`
