/** Draws the chat's 72 emojis from a few eyes, mouths and objects: `npx tsx scripts/drawEmojis.ts`. */
import { mkdirSync, writeFileSync } from 'node:fs'
import { emojiList } from '@/common/texts/emojis'

/**
 * 好冷 recolours its brows, eyes and mouth by searching their finished text for this value. The eyes
 * that spell out `#5a3312` by hand therefore have to stay equal to it, or they would keep their
 * brown while the brows turn blue.
 */
const INK = '#5a3312'
const RED = '#f2554f'
const BLUE = '#4db2ff'
/**
 * 打脸 gets its red hand by replacing this colour and then `EDGE` in the text of `hand`, so the two
 * must differ, and a hand part has to take both from these constants to be recoloured completely.
 */
const SKIN = '#ffd045'
const EDGE = '#c9861a'

const stroke = (path: string, color = INK, width = 3.4) =>
  `<path d="${path}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`
/**
 * Fills the path without an outline. One path may hold several closed outlines, as in `streams`,
 * and the colour may have eight digits, of which the last two set the opacity.
 */
const shape = (path: string, color: string) => `<path d="${path}" fill="${color}"/>`
const dot = (x: number, y: number, r: number, color = INK) => `<circle cx="${x}" cy="${y}" r="${r}" fill="${color}"/>`
/**
 * Moves a part that is drawn around 0,0 to its spot. SVG applies the transforms from right to
 * left: the part is scaled, then turned clockwise by `turn` degrees around its own origin, then
 * moved. The tip of `DROP` at 0,-7, placed at 48,38 with scale 0.8, lands at 48,32.4. A part
 * already drawn in picture coordinates would be shifted twice, unless x and y are meant as an
 * offset, as 奋斗 does with 0,5.
 */
const place = (x: number, y: number, body: string, scale = 1, turn = 0) =>
  `<g transform="translate(${x} ${y})${turn ? ` rotate(${turn})` : ''}${scale === 1 ? '' : ` scale(${scale})`}">${body}</g>`
/**
 * Repeats one eye 10.5 units to each side of the middle line x = 32. The second is a copy and not
 * a mirror image, so a pupil that is off centre looks the same way in both eyes.
 */
const twoEyes = (eye: string) => place(21.5, 28, eye) + place(42.5, 28, eye)
/**
 * Flips a drawing left to right inside the 64-unit picture: x becomes 64 - x and y stays, so a
 * hand placed at 24,53 appears at 40,53. It expects picture coordinates; a part drawn around 0,0
 * would end up at the right edge.
 */
const mirror = (body: string) => `<g transform="matrix(-1 0 0 1 64 0)">${body}</g>`

/**
 * The heart, star and drop are centred near 0,0 so that `place` and `twoEyes` can put them
 * anywhere. The heart is about 16 units wide, which makes it about 22 at the scale of 1.4 used in
 * 爱你.
 */
const HEART = 'M0 7C-1.5 7-8 3-8-2a4.3 4.3 0 0 1 8-2.2A4.3 4.3 0 0 1 8-2c0 5-6.5 9-8 9Z'
const STAR = 'M0-8 2.3-3 7.8-2.4 3.7 1.3 4.9 6.8 0 4-4.9 6.8-3.7 1.3-7.8-2.4-2.3-3Z'
/**
 * The tip points up at y = -7 and the round end reaches y = 7.5, so an upright drop hangs about
 * evenly around the point where it is placed.
 */
const DROP = 'M0-7c3 4 5 6.5 5 9.5a5 5 0 0 1-10 0C-5-.5-3-3 0-7Z'

/**
 * Draws the round head, which reaches from 4 to 60 in both directions. The gradient's centre is
 * given as shares of that circle, so the brightest spot lies at about 27.5,22, up and to the left.
 * The circle finds its gradient by the fixed id `h`, so one picture can hold only one head.
 */
const headShape = (light = '#ffe685', dark = '#ffc42e') =>
  `<radialGradient id="h" cx=".42" cy=".32" r=".75"><stop stop-color="${light}"/><stop offset="1" stop-color="${dark}"/></radialGradient><circle cx="32" cy="32" r="28" fill="url(#h)"/>`

/**
 * Each entry is finished SVG text for both eyes in picture coordinates, ready to be joined to a
 * head. Most describe one eye around 0,0 and let `twoEyes` place it: the pupil of `aside` at
 * 3.8,2.6 lands at 25.3,30.6 and 46.3,30.6. `squeezed` and `wink` differ between left and right,
 * so they position each eye themselves.
 */
const eyes = {
  open: twoEyes('<ellipse rx="3.3" ry="4.3" fill="#5a3312"/>'),
  happy: twoEyes(stroke('M-5.5 2.5a6 6 0 0 1 11 0')),
  shut: twoEyes(stroke('M-5.5-1.5a6 6 0 0 0 11 0')),
  squeezed: stroke('m16 23.5 9 4.5-9 4.5M48 23.5 39 28l9 4.5'),
  flat: twoEyes(stroke('M-5 0h10')),
  hearts: twoEyes(shape(HEART, RED)),
  stars: twoEyes(shape(STAR, '#fff') + shape(STAR, '#ff9a1f')),
  wide: twoEyes(`${dot(0, 0, 7.5, '#fff')}${dot(0, 0, 3.2)}`),
  blank: twoEyes(`${dot(0, 0, 7.5, '#fff')}${dot(0, 0, 1.7)}`),
  shining: twoEyes(`${dot(0, 0, 7)}${dot(-2.2, -2.5, 2.5, '#fff')}${dot(2.3, 2.4, 1.3, '#fff')}`),
  aside: twoEyes(`<path d="M-7.5 0a7.5 7.5 0 0 0 15 0Z" fill="#fff"/>${dot(3.8, 2.6, 2.7)}${stroke('M-7.5 0h15', INK, 3)}`),
  spirals: twoEyes(stroke('M0 0a2.2 2.2 0 0 1 4 1.5A4.8 4.8 0 0 1-4.6 1 7 7 0 0 1 7.7-2.2', INK, 2.8)),
  crosses: twoEyes(stroke('m-4-4 8 8M4-4l-8 8')),
  wink: place(21.5, 28, '<ellipse rx="3.3" ry="4.3" fill="#5a3312"/>') + place(42.5, 28, stroke('M-5.5 2a6 6 0 0 1 11 0')),
}

/**
 * These use picture coordinates and fit above eyes at y = 28, so whoever moves the eyes has to
 * move the brows along with them. The inner ends set the mood: `sad` rises from 15,21 to 24,16.5,
 * while `angry` falls from 15,17 to 25,22.
 */
const brows = {
  sad: stroke('m15 21 9-4.5M49 21l-9-4.5', INK, 2.8),
  angry: stroke('m15 17 10 5M49 17l-10 5', INK, 3.2),
  raised: stroke('M14.5 21h10M38 17c3-2.5 7-2.5 10 0', INK, 2.8),
}

/**
 * Mouths are in picture coordinates too. Those made of several pieces depend on their order: the
 * dark opening comes first, then teeth or tongue on top of it. The lines take their colour from
 * `INK` and can be recoloured by replacing it, whereas the dark red of an open mouth is a separate
 * value which that replacement leaves alone.
 */
const mouths = {
  smile: stroke('M22 40c4.5 6.5 15.5 6.5 20 0'),
  small: stroke('M27 42.5a5.7 5.7 0 0 0 10 0'),
  open: `${shape('M20 38h24c.9 0 1.5.7 1.4 1.6C44.3 47 38.7 51 32 51s-12.3-4-13.4-11.4c-.1-.9.5-1.6 1.4-1.6Z', '#7c2a1a')}${shape('M24 48.2c2-2.6 4.8-3.7 8-3.7s6 1.1 8 3.7c-2.3 1.9-5 2.8-8 2.8s-5.7-.9-8-2.8Z', '#ff7d7d')}`,
  laugh: `${shape('M17 35.5h30c1 0 1.6.8 1.5 1.8C47.3 47.3 40.5 53 32 53s-15.3-5.7-16.5-15.7c-.1-1 .5-1.8 1.5-1.8Z', '#7c2a1a')}${shape('M17.3 35.5h29.4l-1.7 4.8H19Z', '#fff')}${shape('M22.5 49.5c2.2-3.2 5.5-4.8 9.5-4.8s7.3 1.6 9.5 4.8C39 52 35.7 53 32 53s-7-1-9.5-3.5Z', '#ff7d7d')}`,
  teeth: `<path d="M18.5 37.5h27c0 8-5.5 12.5-13.5 12.5s-13.5-4.5-13.5-12.5Z" fill="#fff" stroke="${INK}" stroke-width="3" stroke-linejoin="round"/>${stroke('M27 38v11M37 38v11M19.5 43h25', '#d9cfc4', 1.8)}`,
  gritted: `<rect x="19.5" y="38" width="25" height="10.5" rx="4.5" fill="#fff" stroke="${INK}" stroke-width="3"/>${stroke('M25.7 38.5v9.5M32 38.5v9.5M38.3 38.5v9.5', INK, 2)}`,
  flat: stroke('M24 43h16'),
  slanted: stroke('M24 45c5 .5 11-1 16-4'),
  smirk: stroke('M23 42c6 4.5 14 3.5 18-3.5'),
  frown: stroke('M23 46.5c4-5.5 14-5.5 18 0'),
  pout: stroke('M27 45.5c2.5-3.5 7.5-3.5 10 0'),
  wavy: stroke('M22 44c2.5-3.5 4-3.5 6.5 0s4 3.5 6.5 0 4-3.5 6.5 0'),
  round: '<ellipse cx="32" cy="45" rx="5.5" ry="6.5" fill="#7c2a1a"/>',
  cat: stroke('M23.5 39.5c1 5 7.5 5 8.5 0 1 5 7.5 5 8.5 0', INK, 3),
  kiss: `${stroke('M30 38.5c6-.5 6 4 1 4.5 5 .5 5 5-1 4.5', INK, 3)}`,
  tongue: `${shape('M20 38.5h24C43 46 38 49 32 49s-11-3-12-10.5Z', '#7c2a1a')}<path d="M26 44.5h12v7a6 6 0 0 1-12 0Z" fill="#ff7d7d"/>${stroke('M32 46v4', '#e55c5f', 1.8)}`,
}

/**
 * The last two digits, 8c, are an opacity of 140 / 255, about 55 %, so the cheeks blend with the
 * colour of the head beneath.
 */
const cheeks = dot(13.5, 37, 4.6, '#ff8f638c') + dot(50.5, 37, 4.6, '#ff8f638c')
/**
 * At this scale the drop reaches from y = 32.4 to 44, just below and outside the right eye, whose
 * centre is at 42.5,28.
 */
const tear = place(48, 38, shape(DROP, BLUE), 0.8)
/**
 * Both streams start at y = 33, right below the eyes, and run down across the corners of an open
 * mouth. 流泪 therefore lists them before the eyes and the mouth, which are painted over them.
 */
const streams = shape('M17 33h8v17c0 5-8 5-8 0ZM39 33h8v17c0 5-8 5-8 0Z', BLUE)
const sweat = place(52, 17, shape(DROP, BLUE), 1.1)
/**
 * The little cloud sits at the right edge of the head. 左哼 reuses it by mirroring the complete
 * face, which moves the cloud from x = 53 to x = 11 and turns the mouth and the light on the head
 * along with it.
 */
const puff = place(53, 45, '<path d="M-5 4a4 4 0 0 1 1-7.8 5.5 5.5 0 0 1 10 1A3.7 3.7 0 0 1 5 4Z" fill="#eef6ff" stroke="#9cc4ee" stroke-width="1.6"/>', 1.2)
const sleep = stroke('M43 8h8l-8 9h8', '#6e8ff2', 3) + stroke('M54 20h5l-5 6h5', '#6e8ff2', 2.5)

/** A hand with a thumb, showing its palm; half as large as a face */
const hand = `<path d="M-7 9c-4-3-8-7-7-9.5 1.2-2.2 4-1 6 1V-8c0-3.5 4.8-3.5 5 0 0-4.5 5-4.5 5.2 0 .1-3.5 4.6-3.3 4.8.5V3c0 6-3 9.5-7.5 9.5-2.7 0-4.5-1.5-6.5-3.5Z" fill="${SKIN}" stroke="${EDGE}" stroke-width="2" stroke-linejoin="round"/>`
/**
 * The finger points up, with its tip 10.5 units above the origin, and that tip decides where to
 * place it. In 嘘嘘, at 32,47 with scale 0.95, it ends at y = 37, just above the round mouth. In 挖鼻
 * the turn of -14 degrees brings it to about 33.8,38.3, the place of a nose.
 */
const finger = `<path d="M-3.5 12V-7a3.5 3.5 0 0 1 7 0V2h5a5 5 0 0 1 5 5v4a7 7 0 0 1-7 7h-3a7 7 0 0 1-7-6Z" fill="${SKIN}" stroke="${EDGE}" stroke-width="2" stroke-linejoin="round"/>`
/** A fist from the side, with its thumb on top */
const fist = `<path d="M-11-3a5 5 0 0 1 5-5H5a7 7 0 0 1 7 7v5a8 8 0 0 1-8 8h-8a7 7 0 0 1-7-7Z" fill="${SKIN}" stroke="${EDGE}" stroke-width="2" stroke-linejoin="round"/>${stroke('M-10-2h7M-10 3h7M-9 7.5h6M-5-8c4 0 6 2 6 5', EDGE, 2)}`
/**
 * The ring of thumb and forefinger is one circle drawn twice: 7.5 wide in the edge colour, then 4
 * wide in the skin colour. The wider line stays visible by 1.75 units on both sides and forms the
 * outline, so the order of the two matters.
 */
const okHand = `<path d="M-2 0c-2-4-2-9-1-12 1-2.5 4.5-1.5 4.3 1.2L1-3l2-9.5c.7-2.8 4.6-2 4.3.9L6-2l4-7c1.4-2.3 4.7-.5 3.7 2L10 3c-1.5 5.5-3 10.5-9 11.5-4 .5-7-1.5-8.5-4" fill="${SKIN}" stroke="${EDGE}" stroke-width="2" stroke-linejoin="round"/><circle cx="-5.5" cy="3.5" r="5" fill="none" stroke="${EDGE}" stroke-width="7.5"/><circle cx="-5.5" cy="3.5" r="5" fill="none" stroke="${SKIN}" stroke-width="4"/>`

/**
 * Puts the parts on a yellow head in the order given, and later parts cover earlier ones. 捂眼 thus
 * passes its hands last and no eyes at all, as the hands cover their place. Faces of another
 * colour, such as 发怒, call `headShape` themselves.
 */
const createFace = (...parts: string[]) => headShape() + parts.join('')
/**
 * Keeps the part and adds its reflection across x = 32, so only the left half has to be described:
 * the panda's ear at x = 13.5 gets a partner at 50.5.
 */
const withMirrorImage = (body: string) => body + mirror(body)
/**
 * Takes the outline of the left ear. Ears go before the head in a picture, so that the head hides
 * their lower ends.
 */
const twoEars = (path: string, color: string) => withMirrorImage(shape(path, color))
/**
 * The white glints lie 1.2 units to the right of and above the centre in both eyes, as if lit from
 * one side. That is why the four dots are written out: a mirror image would put the second glint
 * on the left.
 */
const animalEyes = dot(22, 32, 3.6, '#2b2421') + dot(42, 32, 3.6, '#2b2421') + dot(23.2, 30.8, 1.2, '#fff') + dot(43.2, 30.8, 1.2, '#fff')
/**
 * Starts at y = 42.5, slightly inside the lower end of `nose` at 42.8, so that no gap shows
 * between them. The cat draws a nose of its own, which ends at 32,42 to meet the same line.
 */
const muzzle = stroke('M32 42.5v2.5c-1.5 4-7 4-8.5.5M32 45c1.5 4 7 4 8.5.5', '#2b2421', 2.6)
const nose = '<path d="M28 38.5c1-2 7-2 8 0 .8 1.8-2.5 4.3-4 4.3s-4.8-2.5-4-4.3Z" fill="#2b2421"/>'

/**
 * Maps an emoji's name, without the character at each end, to the content of its 64 by 64 picture.
 * Every name in `emojiList` needs an entry: the type allows any key, so a missing one passes the
 * type check and would put the word "undefined" into the file. An entry that the list doesn't name
 * is never written.
 */
const PICTURES: Record<string, string> = {
  微笑: createFace(eyes.open, mouths.smile, cheeks),
  爱你: createFace(eyes.happy, mouths.smile, cheeks, place(32, 52, shape(HEART, RED), 1.4)),
  拜拜: createFace(eyes.happy, mouths.open, place(52, 46, hand, 0.95, 18)),
  悲伤: createFace(brows.sad, eyes.open, mouths.frown, tear),
  鄙视: createFace(eyes.aside, mouths.slanted),
  闭嘴: createFace(eyes.open, stroke('M20 43.5h24'), stroke('M24 40v7M29.3 40v7M34.7 40v7M40 40v7', INK, 2.4)),
  馋嘴: createFace(eyes.happy, mouths.open, shape('M39 46h6v9c0 4.5-6 4.5-6 0Z', BLUE), cheeks),
  吃惊: createFace(eyes.wide, stroke('M16 15c2-2 6-2.5 9-1M48 15c-2-2-6-2.5-9-1', INK, 2.6), mouths.round),
  打脸: createFace(eyes.squeezed, mouths.wavy, place(49, 41, `<g opacity=".9">${hand.replaceAll(SKIN, '#ff7a6b').replaceAll(EDGE, '#e0493f')}</g>`, 0.9, 12)),
  敲打: createFace(eyes.squeezed, mouths.pout, place(46, 15, `<rect x="-3" y="0" width="5.5" height="24" rx="2.5" fill="#a96c38"/><rect x="-12" y="-9" width="24" height="13" rx="4" fill="#8d98a9"/>`, 0.9, 38), stroke('m24 9-4-5M18 14l-6-2', '#f5a623', 3)),
  感冒: createFace(brows.sad, eyes.shut, mouths.pout, dot(32, 36, 4.5, '#ff7a6b'), shape('M33 39h4v9c0 3-4 3-4 0Z', '#a7e07a')),
  鼓掌: createFace(eyes.happy, mouths.open, place(24, 53, hand, 0.8, 24), mirror(place(24, 53, hand, 0.8, 24))),
  哈哈: createFace(eyes.happy, mouths.laugh),
  害羞: createFace(eyes.shut, mouths.small, dot(15, 38, 7, '#ff6f6199'), dot(49, 38, 7, '#ff6f6199')),
  流汗: createFace(eyes.open, stroke('M23 43.5h18'), sweat),
  嘿嘿: createFace(twoEyes(stroke('M-5.5 1.5c3-4 8-4 11 0')), mouths.teeth, cheeks),
  黑线: createFace(stroke('M38 7.5v13M43.5 9.5v11M49 13.5v7', '#7d6a9c', 2.6), eyes.flat, mouths.wavy),
  怨恨: createFace(brows.angry, eyes.open, mouths.frown),
  坏笑: createFace(brows.raised, eyes.open, mouths.smirk),
  花心: createFace(eyes.hearts, mouths.open),
  调皮: createFace(eyes.wink, mouths.tongue),
  可爱: createFace(eyes.shining, mouths.cat, cheeks),
  可怜: createFace(brows.sad, eyes.shining, mouths.pout),
  装酷: createFace(shape('M9 22.5h46l-1.5 5c-.8 6-3.5 8.5-9 8.5-5.8 0-8.5-2.8-9.5-8.5h-6c-1 5.7-3.7 8.5-9.5 8.5-5.5 0-8.2-2.5-9-8.5Z', '#2a2530'), stroke('m15 27 4-2M39 27l4-2', '#8f8a9c', 2.2), mouths.smirk),
  瞌睡: createFace(twoEyes(stroke('M-5.5 0h11')), mouths.round, sleep),
  流泪: createFace(brows.sad, streams, eyes.shut, mouths.open),
  发怒: headShape('#ff9d6e', '#f1512f') + brows.angry + eyes.open + mouths.gritted,
  亲亲: createFace(eyes.shut, mouths.kiss, cheeks, place(48, 45, shape(HEART, RED), 0.9, 14)),
  傻眼: createFace(eyes.blank, stroke('M24 45h16')),
  生病: headShape('#f6ec9a', '#d9cf5b') + brows.sad + eyes.open + mouths.pout + place(43, 47, `<rect x="-3" y="-2.5" width="23" height="5.5" rx="2.7" fill="#fff" stroke="#9aa4b5" stroke-width="1.5"/><path d="M1 .2h9" stroke="${RED}" stroke-width="2.2"/>`, 0.9, -24),
  衰衰: createFace(brows.sad, twoEyes(stroke('M-5.5-1c3 2 8 2 11 0')), mouths.frown, place(46, 16, '<rect x="-10" y="-4" width="20" height="8" rx="4" fill="#f3b183"/><rect x="-4" y="-4" width="8" height="8" fill="#e79a68"/>', 0.9, 36)),
  骷髅: `${shape('M32 5C17 5 7 15 7 29c0 8 3.5 13.5 9 16.5V53a4 4 0 0 0 4 4h24a4 4 0 0 0 4-4v-7.5c5.5-3 9-8.5 9-16.5C57 15 47 5 32 5Z', '#eef1f5')}${dot(21.5, 30, 7.5, '#3c4350')}${dot(42.5, 30, 7.5, '#3c4350')}${shape('m32 37 4 6.5h-8Z', '#3c4350')}${stroke('M25.5 50v6M32 50v6M38.5 50v6', '#a7b0bf', 2.6)}`,
  睡觉: createFace(eyes.shut, mouths.small, sleep),
  龇牙: createFace(eyes.open, mouths.teeth),
  开心: createFace(eyes.happy, mouths.open, cheeks),
  跪舔: createFace(eyes.stars, shape('M20 38h24C43 45.5 38 48.5 32 48.5S21 45.5 20 38Z', '#7c2a1a'), `<path d="M26 43h12v13a6 6 0 0 1-12 0Z" fill="#ff7d7d"/>`, stroke('M32 45v9', '#e55c5f', 1.8)),
  偷笑: createFace(eyes.happy, cheeks, mouths.smile, place(35, 49, hand, 1, -68)),
  挖鼻: createFace(eyes.aside, mouths.slanted, place(36, 47, finger, 0.85, -14)),
  委屈: createFace(brows.sad, eyes.shining, mouths.wavy, place(15, 42, shape(DROP, BLUE), 0.7), place(49, 42, shape(DROP, BLUE), 0.7)),
  捂眼: createFace(mouths.open, place(19, 27, hand, 1.05, -12), mirror(place(19, 27, hand, 1.05, -12))),
  笑哭: createFace(eyes.happy, mouths.laugh, place(10, 36, shape(DROP, BLUE), 1.15, 28), place(54, 36, shape(DROP, BLUE), 1.15, -28)),
  惊喜: createFace(eyes.stars, mouths.laugh),
  嘘嘘: createFace(eyes.open, mouths.round, place(32, 47, finger, 0.95)),
  阴险: createFace(shape('M32 4a28 28 0 0 1 27.5 22H4.5A28 28 0 0 1 32 4Z', '#4b3f8a8c'), eyes.aside, mouths.smirk),
  疑问: createFace(brows.raised, eyes.open, mouths.slanted, place(52, 13, `${stroke('M-5-4a5 5 0 1 1 7 4.6C.5 1.7 0 2.5 0 4.5', '#fff', 6.5)}${stroke('M-5-4a5 5 0 1 1 7 4.6C.5 1.7 0 2.5 0 4.5', '#3d8bf2', 3.6)}${dot(0, 10, 2.3, '#3d8bf2')}`)),
  右哼: createFace(brows.angry, eyes.shut, stroke('M34 46c2.5-4 7-4 9.5-1'), puff),
  左哼: mirror(createFace(brows.angry, eyes.shut, stroke('M34 46c2.5-4 7-4 9.5-1'), puff)),
  头晕: createFace(eyes.spirals, mouths.wavy),
  运背: createFace(brows.sad, eyes.open, mouths.frown, shape('M17 19a8 8 0 0 1 0-16 12 12 0 0 1 22-1.5A9 9 0 0 1 48 19Z', '#7f8a9d'), stroke('m21 23-1.5 4M32 23l-1.5 4M43 23l-1.5 4', BLUE, 2.6)),
  抓狂: createFace(eyes.squeezed, mouths.gritted, stroke('M20 10 16 2M28 7 27 0M37 7l1.5-7M45 10l4.5-7', INK, 3)),
  肥皂: `<rect x="8" y="24" width="48" height="30" rx="12" fill="#ff9fbd"/><rect x="8" y="22" width="48" height="26" rx="12" fill="#ffc2d5"/>${stroke('M23 35h18', '#f28bab', 4)}${dot(19, 15, 7, '#bfe6ff')}${dot(33, 9, 5, '#d8f0ff')}${dot(44, 15, 6, '#bfe6ff')}${dot(17, 13, 2, '#fff')}${dot(42.5, 13, 1.8, '#fff')}`,
  狗狗: `${twoEars('M9 31 11 7c.2-2 2.5-2.7 4-1.4L28 17Z', '#e0a04c')}${dot(32, 35, 25, '#efb463')}${withMirrorImage(shape('M32 58c-12 0-21-6-21.5-15 3-4 9-6 13-5l8.5 3Z', '#fff5e3'))}${dot(21, 24, 2.6, '#fff5e3')}${dot(43, 24, 2.6, '#fff5e3')}${animalEyes}${nose}${muzzle}`,
  二哈: `${twoEars('M8 32 10 6c.2-2 2.5-2.7 4-1.4L29 17Z', '#59657c')}${dot(32, 35, 25, '#6d7a92')}${withMirrorImage(shape('M32 59C18 59 9 52 8.5 41 11 31 18 25 25 27c4 1.2 6 5 7 10Z', '#fff'))}${twoEyes(`${dot(0.5, 3.5, 4.6, '#7fd0ff')}${dot(0.5, 3.5, 2, '#2b2421')}`)}${stroke('m15 21 9 4M49 21l-9 4', '#3f495c', 3)}${nose}${muzzle}${shape('M29 50h6v4a3 3 0 0 1-6 0Z', '#ff7d7d')}`,
  猫猫: `${twoEars('M8 33 9 8c.1-2 2.3-2.8 3.8-1.5L28 18Z', '#ffa94d')}${twoEars('m12.5 23 .5-10 8 7Z', '#ffd9c2')}${dot(32, 35, 25, '#ffb866')}${stroke('M32 11v8M25.5 12.5l1.5 6M38.5 12.5l-1.5 6', '#f08b2b', 3)}${animalEyes}${shape('m32 42-3.3-3.6h6.6Z', '#f26d6d')}${muzzle}${withMirrorImage(stroke('M16 42 6 40M16 46.5 7 49', '#fff', 2.4))}`,
  神兽: `${twoEars('M17 21C12 17 11 9 14 4c5 2 9 8 9 15Z', '#dcb98c')}${shape('M18 26c-5-8 2-15 8-13 2-6 11-6 13-1 7-2 12 6 7 14 2 16-1 32-14 32S16 42 18 26Z', '#f7e6cd')}${shape('M20 25c-4-6 2-12 7-10 2-5 9-5 11-1 6-2 10 5 6 11-8 4-16 4-24 0Z', '#dcb98c')}${dot(24.5, 34, 3.2, '#2b2421')}${dot(39.5, 34, 3.2, '#2b2421')}<ellipse cx="32" cy="47" rx="8.5" ry="7" fill="#fff6e8"/>${dot(29.5, 44.5, 1.3, '#9a7149')}${dot(34.5, 44.5, 1.3, '#9a7149')}${stroke('M28.5 48.5a4.5 4.5 0 0 0 7 0', '#9a7149', 2.2)}`,
  兔子: `${withMirrorImage(`<ellipse cx="22" cy="15" rx="7" ry="15" fill="#fff" stroke="#e6dfe4" stroke-width="1.5" transform="rotate(-8 22 15)"/><ellipse cx="22" cy="16" rx="3.3" ry="10" fill="#ffc2cf" transform="rotate(-8 22 16)"/>`)}<circle cx="32" cy="40" r="21.5" fill="#fff" stroke="#e6dfe4" stroke-width="1.5"/>${dot(23.5, 37, 3.4, '#2b2421')}${dot(40.5, 37, 3.4, '#2b2421')}${dot(17, 44, 4, '#ffc2cf')}${dot(47, 44, 4, '#ffc2cf')}${shape('m32 45-2.8-3h5.6Z', '#f26d6d')}${stroke('M32 45v2c-1 2.5-4.5 2.5-5.5.5M32 47c1 2.5 4.5 2.5 5.5.5', '#2b2421', 2.2)}`,
  熊猫: `${withMirrorImage(dot(13.5, 15, 9, '#2c2c34'))}<circle cx="32" cy="35" r="25.5" fill="#fff" stroke="#e3e5ea" stroke-width="1.5"/>${withMirrorImage('<ellipse cx="21" cy="32" rx="7.5" ry="9" fill="#2c2c34" transform="rotate(28 21 32)"/>')}${dot(22, 31, 3, '#fff')}${dot(42, 31, 3, '#fff')}${dot(22.5, 31.5, 1.5, '#2c2c34')}${dot(41.5, 31.5, 1.5, '#2c2c34')}${shape('M28.5 41.5c1-1.7 6-1.7 7 0 .7 1.5-2.2 3.5-3.5 3.5s-4.2-2-3.5-3.5Z', '#2c2c34')}${stroke('M27 48.5a7 7 0 0 0 10 0', '#2c2c34', 2.6)}`,
  猪头: `${twoEars('M11 27C7 21 7 12 10 8c6 0 13 4 16 9Z', '#f58fa8')}${dot(32, 35, 25, '#ffb3c4')}${dot(20.5, 30, 3.4, '#2b2421')}${dot(43.5, 30, 3.4, '#2b2421')}<ellipse cx="32" cy="41" rx="11" ry="8" fill="#f58fa8"/>${dot(28, 41, 2.3, '#b44d69')}${dot(36, 41, 2.3, '#b44d69')}${stroke('M27 52.5a7 7 0 0 0 10 0', '#b44d69', 2.6)}`,
  小鸡: `${stroke('M32 10c-1-4 1-7 4-8M31 10c-3-2-4-5-3-8', '#f5a623', 3)}${dot(32, 35, 25.5, '#ffe169')}${dot(21.5, 31, 3.6, '#2b2421')}${dot(42.5, 31, 3.6, '#2b2421')}${dot(14.5, 39, 4.2, '#ffa76bb2')}${dot(49.5, 39, 4.2, '#ffa76bb2')}${shape('M24.5 38.5 32 34l7.5 4.5L32 44Z', '#f58a1f')}${stroke('M25 38.7h14', '#d96d0b', 1.8)}`,
  机智: createFace(twoEyes(`<circle r="8.3" fill="#fff" fill-opacity=".55" stroke="${INK}" stroke-width="2.8"/>${dot(0, 0.5, 3)}`), stroke('M30 27.5h4M13 27l-6-2M51 27l6-2', INK, 2.8), mouths.smirk, place(52, 11, `${shape(STAR, '#fff')}${shape(STAR, '#ffb01f')}`, 0.9, 10)),
  好冷: headShape('#c4e9ff', '#78bdf5') + brows.sad.replaceAll(INK, '#2c4f78') + eyes.open.replaceAll(INK, '#2c4f78') + mouths.gritted.replaceAll(INK, '#2c4f78') + shape('M12 12h40l-3 9-3.5-6-3.5 9-4-9-4.5 7-4-7-3.5 8-4-8-3 6Z', '#eef9ff'),
  奋斗: createFace(shape('M5.5 22a28 28 0 0 1 3-6.5h47a28 28 0 0 1 3 6.5Z', RED), dot(32, 18.7, 2.6, '#fff'), place(0, 5, brows.angry + eyes.open), stroke('M24 47c5 3 11 3 16 0')),
  好的: createFace(eyes.wink, mouths.smile, place(51, 46, okHand, 0.85, 6)),
  抱拳: place(40, 33, `<path d="M-14-12c3-6 8-9 13-8 7 1.5 11 8 11 17 0 9-3 17-9 20" fill="${SKIN}" stroke="${EDGE}" stroke-width="2.2" stroke-linejoin="round"/>${stroke('M-3-19.5-5-9M3.5-17 0-7M8-11 4-3', EDGE, 2)}`) + place(26, 36, fist, 1.5, 4),
  吃瓜: createFace(eyes.aside, `<path d="M11 40h42a21 21 0 0 1-42 0Z" fill="#2fae5f"/><path d="M14.5 40h35a17.5 17.5 0 0 1-35 0Z" fill="#fff"/><path d="M16.5 40h31a15.5 15.5 0 0 1-31 0Z" fill="#ff5d5d"/>${dot(25, 45.5, 1.5, '#4a1a1a')}${dot(32, 49, 1.5, '#4a1a1a')}${dot(39, 45.5, 1.5, '#4a1a1a')}${shape('M26 39.5a6 6 0 0 0 12 0Z', SKIN)}`),
  六: place(32, 34, `<path d="M-12-1-23-12c-3-3.5 1.5-8 5-5l9 8c1-4 4-5.5 8-5.5h6c4 0 6.5 1.5 7.5 4.5l5.5-11c2.2-4 8.5-1 6.5 3.5L16 5c-1 11-7 18-16 18-8 0-13-5-13-13Z" fill="${SKIN}" stroke="${EDGE}" stroke-width="2.4" stroke-linejoin="round"/>${stroke('M-4-13v12M4-13.5V-1M-10 1c6-3 12-3 19-1.5', EDGE, 2.2)}`),
  拜托: place(32, 32, `<path d="M-1.5-25C-5-27-8-25-8-21L-9-5c-4 6-9 12-9 19 0 7 7 11 16.5 11Z" fill="${SKIN}" stroke="${EDGE}" stroke-width="2.4" stroke-linejoin="round"/><path d="M1.5-25C5-27 8-25 8-21L9-5c4 6 9 12 9 19 0 7-7 11-16.5 11Z" fill="${SKIN}" stroke="${EDGE}" stroke-width="2.4" stroke-linejoin="round"/><path d="M-21 17c5 7 12 10 21 10s16-3 21-10l3 8c-6 5-14 7-24 7s-18-2-24-7Z" fill="#5aa6f5"/>`),
  握手: `<path d="M2 20 15 16l11 4 7-2 14 5 15-4v24L51 45 37 55c-3 2-6 1-8-1L13 42 2 44Z" fill="${SKIN}"/>${stroke('m14 17 11 4 8-3 14 6M26 21l-7 8c-2 3 2 6 5 4l8-5 16 13c2.5 2.5-.5 6-3.5 4M33 44l7 6c2 2-1 5-4 3.5M27 48l5 4.5c1.5 2-1 4.5-3.5 2.8L13 42', EDGE, 2.4)}${shape('M1 17h9a2 2 0 0 1 2 2v24a2 2 0 0 1-2 2H1Z', '#5aa6f5')}${shape('M63 16h-9a2 2 0 0 0-2 2v26a2 2 0 0 0 2 2h9Z', '#f2755f')}`,
  握拳: place(32, 32, `<path d="M-19-9c0-4 3-6 6-6 1-4 8-5 10-1 2-4 9-3.5 10 .5 4-1.5 9 .5 9 6V6c0 10-7 17-17 17S-18 17-18 8Z" fill="${SKIN}" stroke="${EDGE}" stroke-width="2.4" stroke-linejoin="round"/>${stroke('M-9-14v13M-1-16v14M8-15v13M-18 1c4 3 9 2 12 0l5-3c6-2 9 4 4 7l-9 6', EDGE, 2.4)}`, 1.1),
  点赞: place(32, 33, `<path d="M-9-4C-4-8-2-14-2-20c0-5 9-5 9 3 0 4-1 7-2 10h12c6 0 7 7 3 9 4 2 3 8-1 9 2 3 0 7-4 7 1 4-1 6-5 6H-1c-4 0-6-2-9-3Z" fill="${SKIN}" stroke="${EDGE}" stroke-width="2.4" stroke-linejoin="round"/>${stroke('M20 2h-7M19 11h-7M15 18h-6', EDGE, 2.2)}<rect x="-24" y="-7" width="14" height="31" rx="4" fill="#5aa6f5"/>`),
  肌肉: `<path d="M14 50c-6-9-5-22 1-32l4-9c2-5 11-6 14-2 3 3 2 8-1 10l-6 2-1 9c4-5 11-7 17-5 10 2 16 11 15 21-1 9-8 14-20 14-10 0-18-2-23-8Z" fill="${SKIN}" stroke="${EDGE}" stroke-width="2.6" stroke-linejoin="round"/>${stroke('M25 28c-1 5 0 9 4 12M40 24c3 0 6 2 7 4M33 7.5c-3 0-6 1-7 4', EDGE, 2.4)}`,
  ok: place(32, 34, okHand, 1.75),
}

/**
 * Resolved from the place of this script, so the pictures land in the same folder whatever
 * directory the command is started from. The URL has no slash at its end; the paths added to it
 * have to begin with one.
 */
const folder = new URL('../public', import.meta.url)
// Writing a file doesn't create its folder, so this has to come before the loop. With `recursive`,
// a folder that already exists is no error, and the script can be run again to replace the
// pictures.
mkdirSync(new URL(`${folder}/static/img/emotionLocal/face00`), { recursive: true })
// The names and target paths come from the app's own list, so a changed path in it also changes
// where the picture is written.
for (const { name, url } of emojiList) {
  // Cuts off one character at each end, so a four-character name with 微笑 in the middle finds the
  // key `微笑`.
  const body = PICTURES[name.slice(1, -1)]
  // Joins the two as text because a path with a leading slash, resolved against `folder`, would
  // point to the root of the disk. The picture has a `viewBox` but no width or height, so it
  // scales to whatever size the page gives it.
  writeFileSync(new URL(folder + url), `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">${body}</svg>\n`)
}
