/*
 * Composes emoticons as SVG from a figure's body and one of its moods. A mood only names its eyes,
 * mouth, hands and decoration; `drawEmoticon` looks these up in tables of drawing functions and
 * stacks the results. Face parts use the figure's own coordinates, while paws use those of the
 * whole 120 by 120 picture.
 */
import type { Mood } from './moods'
import { DECORATIONS, EYES, MOUTHS } from './moods'

interface Figure {
  name: string
  description: string
  /**
   * SVG shapes without eyes and mouth, centred on x 50. Later shapes cover earlier ones, so what
   * lies behind comes first.
   */
  body: string
  /**
   * The fill colour of the paws, which are drawn apart from the body
   */
  paw: string
  /**
   * Emoticon items refer to a mood by its position, so reordering this list would change their
   * pictures.
   */
  moods: Mood[]
}

/**
 * Shared by all figures, so a body has to leave room for cheeks at x 21 and 79.
 */
const blush = '<g fill="#FF7A8A" opacity=".5"><ellipse cx="21" cy="61" rx="7" ry="4.6"/><ellipse cx="79" cy="61" rx="7" ry="4.6"/></g>'

const CAT: Figure = {
  name: '橘座日常',
  description: '小区里那只橘猫的一天',
  paw: '#F7A44C',
  body: `<path d="M12 44C8 22 10 8 16 6c6-1 15 7 21 12h26C69 13 78 5 84 6c6 2 8 16 4 38z" fill="#F7A44C"/>
<path d="M17 15c3 0 8 5 11 8l-10 9c-2-6-3-16-1-17zM83 15c-3 0-8 5-11 8l10 9c2-6 3-16 1-17z" fill="#FFD9C2"/>
<path d="M50 15C22 15 7 34 7 56s17 35 43 35 43-13 43-35-15-41-43-41z" fill="#F7A44C"/>
<path d="M50 56c-13 0-23 7-23 18 0 12 10 17 23 17s23-5 23-17c0-11-10-18-23-18z" fill="#FFF1E0"/>
<g stroke="#D97F2B" stroke-width="4.6" stroke-linecap="round"><path d="M50 17v13M39 19l2 9M61 19l-2 9M8 55h9M83 55h9M11 66l8-2M89 66l-8-2"/></g>
<path d="M46.5 56.500h7l-3.5 4z" fill="#E5716B" stroke="#E5716B" stroke-width="1.6" stroke-linejoin="round"/>`,
  moods: [
    { name: '你好', eyes: 'open', mouth: 'cat', hands: 'wave' },
    { name: '哈哈', eyes: 'happy', mouth: 'laugh' },
    { name: '爱你', eyes: 'loving', mouth: 'cat', around: 'hearts' },
    { name: '干饭', eyes: 'happy', mouth: 'yum', hands: 'bowl' },
    { name: '收到', eyes: 'wink', mouth: 'cat', around: 'tick' },
    { name: '委屈', eyes: 'teary', mouth: 'sad' },
    { name: '哼', eyes: 'angry', mouth: 'grumble', around: 'anger' },
    { name: '惊', eyes: 'wide', mouth: 'gasp', around: 'surprise' },
    { name: '加油', eyes: 'open', mouth: 'laugh', hands: 'up', around: 'sparks' },
    { name: '晚安', eyes: 'asleep', mouth: 'cat', around: 'sleep' },
  ],
}

/**
 * The topmost shapes reach up to y -5. They stay visible because `drawEmoticon` moves the face
 * down by 20, to y 15.
 */
const DUMPLING: Figure = {
  name: '青团团',
  description: '软软糯糯，每天都有好心情',
  paw: '#8CCB6B',
  body: `<path d="M50 10C20 10 4 34 4 58c0 24 20 33 46 33s46-9 46-33C96 34 80 10 50 10z" fill="#9BD67A"/>
<path d="M50 10C20 10 4 34 4 58c0 5 1 9 3 13C10 44 28 22 62 11c-4-1-8-1-12-1z" fill="#B4E597"/>
<path d="M50 13C47 2 55-5 68-5c1 11-6 18-18 18z" fill="#3FA65A"/><path d="M50 13C52 4 45-3 33-2c0 9 6 15 17 15z" fill="#58BE70"/>
<g fill="#7DBD5B"><circle cx="26" cy="30" r="1.8"/><circle cx="74" cy="28" r="1.8"/><circle cx="82" cy="42" r="1.6"/><circle cx="17" cy="44" r="1.6"/><circle cx="60" cy="21" r="1.6"/></g>`,
  moods: [
    { name: '早安', eyes: 'happy', mouth: 'smile', around: 'sun' },
    { name: '在吗', eyes: 'aside', mouth: 'smile', hands: 'wave' },
    { name: '谢谢', eyes: 'happy', mouth: 'smile', hands: 'pray', around: 'sparks' },
    { name: '抱抱', eyes: 'happy', mouth: 'laugh', hands: 'up', around: 'hearts' },
    { name: '偷笑', eyes: 'wink', mouth: 'smile', hands: 'cheeks' },
    { name: '无语', eyes: 'flat', mouth: 'flat', around: 'dots' },
    { name: '拜托', eyes: 'teary', mouth: 'smile', hands: 'pray' },
    { name: '好耶', eyes: 'open', mouth: 'laugh', hands: 'up', around: 'sparks' },
    { name: '尴尬', eyes: 'aside', mouth: 'grumble', around: 'sweat' },
    { name: '困了', eyes: 'asleep', mouth: 'gasp', around: 'sleep' },
  ],
}

/**
 * The position in this list is the first number of an item's `drawing`: append new figures at the
 * end.
 */
export const EMOTICON_CHARACTERS = [CAT, DUMPLING]

/**
 * The ellipse has its centre at the origin, so it turns around itself before it is moved to x, y.
 * Positive turns are clockwise.
 */
const drawPaw = (x: number, y: number, turn: number, colour: string) =>
  `<ellipse transform="translate(${x} ${y}) rotate(${turn})" rx="8.5" ry="12" fill="${colour}" stroke="#4A2E22" stroke-opacity=".25" stroke-width="1.6"/>`

/**
 * The `Record` type demands a drawing for each pose that `Mood` allows, so a new pose doesn't
 * compile until it is added here.
 */
const HANDS: Record<NonNullable<Mood['hands']>, (colour: string) => string> = {
  wave: colour => drawPaw(101, 62, 28, colour),
  // Pairs mirror each other around x 60, the middle of the picture. Here the tops of the paws lean
  // outward; in `pray` they lean inward.
  up: colour => drawPaw(10, 58, -28, colour) + drawPaw(110, 58, 28, colour),
  pray: colour => drawPaw(54, 104, 16, colour) + drawPaw(66, 104, -16, colour),
  cheeks: colour => drawPaw(50, 96, 52, colour) + drawPaw(70, 96, -52, colour),
  // The paws come last, so that they lie over the rim of the bowl.
  bowl: colour => `<path d="M30 95h60c0 15-10 22-30 22S30 110 30 95z" fill="#5B8DEF"/><path d="M34 96c6-9 46-9 52 0z" fill="#fff"/><path d="M30 95h60v4H30z" fill="#8FB2F5"/>${drawPaw(30, 101, 20, colour)}${drawPaw(90, 101, -20, colour)}`,
}

/**
 * `at` must be a valid index of `moods`, otherwise the destructuring throws. For example, mood 4
 * of `DUMPLING` has winking eyes, a smile and both paws at the cheeks, with no decoration.
 */
export function drawEmoticon({ body, paw, moods }: Figure, at: number): string {
  const { eyes, mouth, hands, around = 'nothing' } = moods[at]
  // The shift by 10 moves the middle of the face from x 50 to 60, the centre of the picture.
  const face = `<g transform="translate(10 20)">${body}${blush}${MOUTHS[mouth]()}${EYES[eyes]()}</g>`
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 120 120">${face}${hands ? HANDS[hands](paw) : ''}${DECORATIONS[around]()}</svg>`
}
