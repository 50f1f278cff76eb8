/*
 * Checks how the page stack opens, covers and closes pages by calling the navigation functions and
 * comparing the resulting pages and hook calls. The stack is module state shared by the tests, so
 * each test starts with a new first page and a guard that permits everything. No component is
 * mounted here, so a page gets no show hooks until a test marks it ready.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { get_current_pages, jump_url, openPageForResult } from '../navigation'
import { back, backGuardsAllowClosing, inactiveTabs, markReadyAndRunHooks, navigate, openInitialPages, pages, setIsAppInFront, setNavigationGuard, topPage } from './stack'

const open = () => pages.map(page => page.route.path)

beforeEach(() => {
  vi.useFakeTimers()
  setNavigationGuard(() => true)
  // Emptied in place, because the stack module keeps using these same arrays and
  // `openInitialPages` only appends to `pages`.
  pages.splice(0)
  inactiveTabs.splice(0)
  openInitialPages('')
  // Pending callbacks must run before real timers return; otherwise they would never fire, and
  // their effects would be missing in the next test.
  return () => {
    vi.runAllTimers()
    vi.useRealTimers()
  }
})

it('rejects unknown pages and wrong methods for tabs without changing the top page', () => {
  expect(navigate('navigateTo', '/pages/nowhere')).toBe(false)
  expect(navigate('navigateTo', '/pages/index/center')).toBe(false)
  expect(navigate('redirectTo', '/pages/index/center')).toBe(false)
  expect(navigate('switchTab', '/pages/dialog/index')).toBe(false)
  expect(open()).toEqual(['pages/index/index'])
})

it('keeps tabs alive when switching and closes all other pages', () => {
  const chat = topPage()
  navigate('navigateTo', '/pages/dialog/index?id=5')
  navigate('navigateTo', '/pages/dialog/index?id=6')
  const closed = vi.fn()
  pages[1].hooks.unload.add(closed)
  navigate('switchTab', '/pages/index/center')
  expect(open()).toEqual(['pages/index/center'])
  expect(closed).toHaveBeenCalledOnce()
  navigate('switchTab', '/pages/index/index')
  // The same object must come back: the tab waited in `inactiveTabs` and wasn't created again.
  expect(topPage()).toBe(chat)

  navigate('reLaunch', '/pages/auth/login_arr')
  expect(open()).toEqual(['pages/auth/login_arr'])
  expect(inactiveTabs).toHaveLength(0)
})

it('shows only the top page, and only while the app is in front', () => {
  const seen: string[] = []
  const watch = (name: string) => {
    const page = topPage()!
    page.hooks.show.add(() => seen.push(`${name} shows`))
    page.hooks.hide.add(() => seen.push(`${name} hides`))
    // Listeners have to be added first, because marking the page ready runs its show hooks before
    // the call returns.
    markReadyAndRunHooks(page)
  }
  watch('tab')
  navigate('navigateTo', '/pages/dialog/index')
  watch('chat')
  setIsAppInFront(false)
  setIsAppInFront(true)
  back()
  expect(seen).toEqual(['tab shows', 'tab hides', 'chat shows', 'chat hides', 'chat shows', 'chat hides', 'tab shows'])
})

it('lets guards cancel navigation and pages refuse to close', () => {
  navigate('navigateTo', '/pages/dialog/index')
  setNavigationGuard(() => false)
  expect([navigate('navigateTo', '/pages/search/index'), navigate('switchTab', '/pages/index/center'), back()]).toEqual([false, false, false])
  setNavigationGuard(() => true)
  topPage()!.backGuards.push(() => false)
  expect(backGuardsAllowClosing()).toBe(false)
  // `back` doesn't ask the back guards, so callers must do that first. The next call fails because
  // only one page is left: min(1, 1 - 1) = 0.
  expect(back()).toBe(true)
  expect(back()).toBe(false)
})

it('opens one page for a double tap and returns from the last page to the chat tab', () => {
  jump_url('/pages/search/index')
  jump_url('/pages/search/index')
  expect(open()).toHaveLength(2)
  vi.advanceTimersByTime(150)
  jump_url('/pages/group/mine')
  expect(get_current_pages()).toBe('pages/search/index')

  navigate('reLaunch', '/pages/auth/login_arr')
  vi.advanceTimersByTime(150)
  jump_url()
  expect(open()).toEqual(['pages/index/index'])
})

it('returns a result to the opening page, or undefined if the page just closes', async () => {
  const first = openPageForResult<string>('/pages/map/getmap', {}, { secret: 1 })
  expect(topPage()!.handover).toEqual({ secret: 1 })
  topPage()!.onResult!('here')
  // Closing calls `onResult` again, with undefined; the value delivered first must win.
  back()
  expect(await first).toBe('here')
  vi.advanceTimersByTime(150)
  const second = openPageForResult('/pages/map/getmap')
  back()
  expect(await second).toBeUndefined()
})

it('passes all values through URLs unchanged', () => {
  const params = { name: 'A&B=50% +?#中', id: 5 }
  navigate('navigateTo', '/pages/dialog/index', { params })
  expect(topPage()!.query).toEqual({ name: params.name, id: '5' })
  // A lone "%" is no valid escape and stays as it is; a key without "=" gets an empty value.
  navigate('navigateTo', '/pages/dialog/index?name=100%&x')
  expect(topPage()!.query).toEqual({ name: '100%', x: '' })
})
