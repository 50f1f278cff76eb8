/*
 * Plays through what a user can do between tapping a button and the response, and checks which
 * page is on top afterwards. `openSlowly` returns two paths: the top page right after the
 * response, and the one 500 ms later, after any covering page was closed.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { jump_url } from './navigation'
import { closeTopOverlay, loadingTasks, withLoadingMask } from './overlays'
import { navigate, openInitialPages, pages, topPage } from './stack/stack'
import { createStillOnPageCheck } from './stillOnPageCheck'

const PAGE = 'pages/member/emoticons'
const CHAT = 'pages/dialog/index'
const ABOVE = 'pages/rtc/invite'

// The page stack and the loading tasks are shared by all tests, so they are emptied in place.
// Vitest runs the returned function after each test.
beforeEach(() => {
  vi.useFakeTimers()
  loadingTasks.splice(0)
  pages.splice(0)
  openInitialPages('')
  navigate('navigateTo', `/${PAGE}`)
  return () => vi.useRealTimers()
})

/** Taps a button that opens a chat after a request, and runs `meanwhile` before the response. */
async function openSlowly(meanwhile: () => void): Promise<string> {
  let answer = () => {}
  const answered = new Promise<void>(resolve => answer = resolve)
  // Created before `meanwhile` runs, because it remembers the current top page and its
  // `cancelledWaits`.
  const canContinue = createStillOnPageCheck()
  withLoadingMask('加载中...', answered).then(async () => {
    if (await canContinue())
      jump_url(`/${CHAT}`, { id: 2 })
  })
  meanwhile()
  answer()
  // Advancing by 0 ms still lets pending promise callbacks run.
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
    // Keeps only the bottom page, so the page that was tapped is gone.
    pages.splice(1)
    navigate('navigateTo', '/pages/gongfen_mall/index')
  }, 'pages/gongfen_mall/index > pages/gongfen_mall/index'],
  ['ends another wait on a page above', () => {
    navigate('navigateTo', `/${ABOVE}`)
    // This wait belongs to the covering page, so ending it mustn't cancel the one below.
    withLoadingMask('加载中...', new Promise(() => {}))
    closeTopOverlay()
  }, `${ABOVE} > ${CHAT}`],
])('opens the next page correctly when the user %s', async (_, meanwhile, seen) => {
  expect(await openSlowly(meanwhile)).toBe(seen)
})
