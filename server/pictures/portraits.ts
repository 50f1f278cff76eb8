/** Draws avatars for users without a picture. The same seed always gives the same face. */
const GROUNDS = ['#A8E6CF', '#FFD3B6', '#B8D8F8', '#F9C6D3', '#D9CFF5', '#FCE8A6', '#BFE3E0', '#E4D5C3']
const SKINS = ['#FFE0C7', '#F9D2B0', '#F3C49B', '#E6AE84']
const HAIRS = ['#2B2A33', '#3D2C29', '#5A3B2E', '#1F2937', '#6B4A3A']
const CLOTHES = ['#09CB8F', '#FF8A65', '#5B8DEF', '#F06292', '#7E57C2', '#FFB300', '#26A69A', '#455A64']

const SHORT = (hair: string) => `<path d="M24 45C22 24 36 15 50 15s28 9 26 30c-3-9-8-13-14-14-9 4-21 4-28 1-5 3-8 7-10 13z" fill="${hair}"/>`
const PARTED = (hair: string) => `<path d="M23 48C20 24 35 14 51 14s29 11 26 34c-2-10-8-17-21-21-8 9-22 11-33 21z" fill="${hair}"/>`
const CURLS = (hair: string) => `<g fill="${hair}"><circle cx="31" cy="30" r="11"/><circle cx="44" cy="22" r="12"/><circle cx="58" cy="22" r="12"/><circle cx="70" cy="31" r="11"/></g>`
const BOB = (hair: string) => `<path d="M21 62C15 30 30 14 50 14s35 16 29 48c-5 3-9 2-11 0l3-22c-9-1-16-5-20-10-5 6-13 9-22 10l3 22c-2 2-6 3-11 0z" fill="${hair}"/>`
const FRINGE = (hair: string) => `<path d="M24 46C22 24 36 15 50 15s28 9 26 31c-6-8-14-9-26-9s-20 1-26 9z" fill="${hair}"/>`

const LONG_BACK = (hair: string) => `<path d="M20 84C14 40 26 14 50 14s36 26 30 70z" fill="${hair}"/>`
const BUN = (hair: string) => `<circle cx="50" cy="12" r="9" fill="${hair}"/>`
const NOTHING = () => ''

const MALE_HAIRSTYLES = [[NOTHING, SHORT], [NOTHING, PARTED], [NOTHING, CURLS], [NOTHING, FRINGE]]
const FEMALE_HAIRSTYLES = [[LONG_BACK, PARTED], [NOTHING, BOB], [BUN, FRINGE], [LONG_BACK, FRINGE]]

const GLASSES = '<g fill="none" stroke="#3B4252" stroke-width="1.8"><circle cx="40" cy="48" r="6.5"/><circle cx="60" cy="48" r="6.5"/><path d="M46.5 47q3.5-2 7 0"/></g>'

/**
 * Picks an item by seed. The list's length is mixed in, so that the same seed picks different places in lists of
 * different lengths.
 */
const pick = <T>(list: T[], seed: number) => list[(Math.imul(seed + list.length, 2654435761) >>> 12) % list.length]

function face(seed: number, gender: number): string {
  const [skin, hair] = [pick(SKINS, seed), pick(HAIRS, seed + 7)]
  const [back, front] = pick(gender === 0 ? FEMALE_HAIRSTYLES : MALE_HAIRSTYLES, seed)
  return `<rect width="100" height="100" fill="${GROUNDS[seed % GROUNDS.length]}"/>
${back(hair)}
<path d="M14 104c0-22 15-30 36-30s36 8 36 30z" fill="${pick(CLOTHES, seed + 3)}"/>
<path d="M42 64h16v13q-8 8-16 0z" fill="${skin}"/>
<ellipse cx="50" cy="47" rx="23" ry="25" fill="${skin}"/>
<g fill="#2B2A33"><circle cx="40" cy="48" r="2.6"/><circle cx="60" cy="48" r="2.6"/></g>
<g fill="#F79C8A" opacity=".45"><circle cx="34" cy="56" r="4"/><circle cx="66" cy="56" r="4"/></g>
<path d="M43 59q7 ${4 + seed % 4} 14 0" fill="none" stroke="#9C4F3F" stroke-width="2.2" stroke-linecap="round"/>
${front(hair)}
${seed % 4 === 1 ? GLASSES : ''}`
}

const picture = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="640" viewBox="0 0 100 100">${content}</svg>`

export const drawPortrait = (seed: number, gender: number) => picture(face(seed, gender))

/** Draws the avatar that new users have until they upload a picture: a plain silhouette. */
export const drawDefaultAvatar = () => picture(`<rect width="100" height="100" fill="#E3E8EC"/><circle cx="50" cy="40" r="17" fill="#fff"/><path d="M18 92c0-20 14-30 32-30s32 10 32 30z" fill="#fff"/>`)

export interface GroupTile {
  seed: number
  gender: number
  /** The avatar that the member has uploaded, as a data URL */
  uploadedAvatar?: string
}

/**
 * Draws a group's avatar from those of its first nine members, in rows of equal length; the first row may be shorter.
 */
export function drawGroupAvatar(members: GroupTile[]): string {
  const shown = members.slice(0, 9)
  const columns = shown.length > 4 ? 3 : Math.min(shown.length, 2)
  const [gap, size] = [4, (100 - 4 * (columns + 1)) / columns]
  const rows = Math.ceil(shown.length / columns)
  const first = shown.length - (rows - 1) * columns
  const tiles = shown.map(({ seed, gender, uploadedAvatar }, at) => {
    const row = at < first ? 0 : Math.floor((at - first) / columns) + 1
    const inRow = row === 0 ? first : columns
    const column = row === 0 ? at : (at - first) % columns
    const x = (100 - inRow * (size + gap) + gap) / 2 + column * (size + gap)
    const y = (100 - rows * (size + gap) + gap) / 2 + row * (size + gap)
    return `<svg x="${x}" y="${y}" width="${size}" height="${size}" viewBox="0 0 100 100">${uploadedAvatar ? `<image href="${uploadedAvatar}" width="100" height="100" preserveAspectRatio="xMidYMid slice"/>` : face(seed, gender)}</svg>`
  })
  return picture(`<rect width="100" height="100" fill="#E6EAED"/>${tiles.join('')}`)
}
