import { beforeEach, expect, it, vi } from 'vitest'
import { fromHere } from './fromHere'
import { jump_url } from './navigation'
import { busy, closeTopOverlay, whileLoading } from './overlays'
import { navigate, openFirst, pages, topPage } from './stack/stack'

const PAGE = 'pages/member/emoticons'
const CHAT = 'pages/dialog/index'
const ABOVE = 'pages/rtc/invite'

beforeEach(() => {
  vi.useFakeTimers()
  busy.splice(0)
  pages.splice(0)
  openFirst('')
  navigate('navigateTo', `/${PAGE}`)
  return () => vi.useRealTimers()
})

/** Taps something that opens a chat once the server has answered, and lets the user do other things meanwhile. */
async function openSlowly(meanwhile: () => void): Promise<string> {
  let answer = () => {}
  const answered = new Promise<void>(resolve => answer = resolve)
  const isHere = fromHere()
  whileLoading('加载中...', answered).then(async () => {
    if (await isHere())
      jump_url(`/${CHAT}`, { id: 2 })
  })
  meanwhile()
  answer()
  await vi.advanceTimersByTimeAsync(0)
  const atFirst = topPage()!.route.path
  if (atFirst === ABOVE)
    jump_url()
  await vi.advanceTimersByTimeAsync(500)
  return `${atFirst} > ${topPage()!.route.path}`
}

it.each([
  ['waits', () => {}, `${CHAT} > ${CHAT}`],
  ['is called', () => navigate('navigateTo', `/${ABOVE}`), `${ABOVE} > ${CHAT}`],
  ['goes back', () => jump_url(), 'pages/index/index > pages/index/index'],
  ['ends the wait by the back key', () => closeTopOverlay(), `${PAGE} > ${PAGE}`],
  ['goes back and opens another page', () => {
    pages.splice(1)
    navigate('navigateTo', '/pages/gongfen_mall/index')
  }, 'pages/gongfen_mall/index > pages/gongfen_mall/index'],
  ['ends another wait on a page above', () => {
    navigate('navigateTo', `/${ABOVE}`)
    whileLoading('加载中...', new Promise(() => {}))
    closeTopOverlay()
  }, `${ABOVE} > ${CHAT}`],
])('leads on from the page that was tapped when the user %s', async (_, meanwhile, seen) => {
  expect(await openSlowly(meanwhile)).toBe(seen)
})
