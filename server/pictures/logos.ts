/**
 * Builds the square SVG logo of an account or robot: a symbol on a diagonal gradient. The seed
 * chooses a pair of colours and the sign's name chooses the symbol, and both are put into one
 * string. No state is kept, so equal arguments give equal markup. The darker colour of the pair is
 * also set as `color` around the symbol, so parts drawn with currentColor match the ground.
 */
const BACKGROUNDS = [['#19D39A', '#06A877'], ['#6FA8FF', '#3D6FE0'], ['#FFB45C', '#F0803C'], ['#B58CF2', '#7C55CF'], ['#FF8FA8', '#E2557C'], ['#5FCBD3', '#2A96A6']] as const

const SIGNS = {
  talk: '<path d="M50 24c-18 0-31 11-31 25 0 8 4 15 11 20l-3 12 14-7q4 1 9 1c18 0 31-11 31-26S68 24 50 24z" fill="#fff"/><path d="M38 50q12 14 24 0" fill="none" stroke="currentColor" stroke-width="5" stroke-linecap="round"/>',
  walk: '<path d="M50 18c-14 0-25 11-25 25 0 18 25 41 25 41s25-23 25-41c0-14-11-25-25-25z" fill="#fff"/><path d="M50 30l11 17H39zM50 40l14 20H36zM48 58h4v9h-4z" fill="currentColor"/>',
  read: '<path d="M50 32c-9-7-21-8-31-6v44c10-2 22-1 31 6 9-7 21-8 31-6V26c-10-2-22-1-31 6z" fill="#fff"/><path d="M50 32v44M27 38q8-1 15 3M27 48q8-1 15 3M73 38q-8-1-15 3M73 48q-8-1-15 3" fill="none" stroke="currentColor" stroke-width="3.4" stroke-linecap="round"/>',
  cook: '<path d="M22 46h56c0 19-11 32-28 32S22 65 22 46z" fill="#fff"/><path d="M38 36q-5-6 0-12M50 36q-5-6 0-12M62 36q-5-6 0-12" fill="none" stroke="#fff" stroke-width="4.6" stroke-linecap="round"/>',
  weather: '<circle cx="62" cy="38" r="14" fill="#FFE08A"/><path d="M34 72a14 14 0 0 1-1-28 19 19 0 0 1 36 3 13 13 0 0 1 0 25z" fill="#fff"/>',
  robot: '<path d="M50 17v11" stroke="#fff" stroke-width="5"/><circle cx="50" cy="16" r="6" fill="#fff"/><rect x="22" y="28" width="56" height="46" rx="15" fill="#fff"/><g fill="currentColor"><circle cx="39" cy="48" r="5.6"/><circle cx="61" cy="48" r="5.6"/></g><path d="M41 61q9 6 18 0" fill="none" stroke="currentColor" stroke-width="4" stroke-linecap="round"/><path d="M15 44v14M85 44v14" stroke="#fff" stroke-width="6" stroke-linecap="round"/>',
} as const

export type SignName = keyof typeof SIGNS

/** Draws the default logo of an official account, a robot or an account that the "follow us" page lists. */
export function drawAccountOrRobotLogo(sign: SignName, seed: number): string {
  // Truncating and dropping the minus sign make any finite seed a valid index: -8.6 becomes 8, and
  // 8 % 6 picks the third pair.
  const [light, dark] = BACKGROUNDS[Math.abs(Math.trunc(seed)) % BACKGROUNDS.length]
  // The symbols are drawn for this 100 by 100 box, so they need no scaling.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100"><linearGradient id="ground" x1="0" y1="0" x2="1" y2="1"><stop stop-color="${light}"/><stop offset="1" stop-color="${dark}"/></linearGradient><rect width="100" height="100" fill="url(#ground)"/><g color="${dark}">${SIGNS[sign]}</g></svg>`
}
