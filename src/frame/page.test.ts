/*
 * Checks on a real page stack how a covered page puts off its closing and its result, and how the
 * question about unsaved input goes away. The stack is shared between the tests, so it is rebuilt
 * before each one to three pages, with `PAGE` on top.
 */
import { beforeEach, expect, it } from 'vitest'
import { createApp, effectScope } from 'vue'
import { guardUnsavedInput } from './fields/unsavedInput'
import { dialogs } from './overlays'
import { pageKey, usePage } from './page'
import { back, backGuardsAllowClosing, navigate, openInitialPages, pages, setNavigationGuard, topPage } from './stack/stack'

const BELOW = 'pages/dialog/index'
const PAGE = 'pages/member/emoticons'

beforeEach(() => {
  setNavigationGuard(() => true)
  pages.splice(0)
  openInitialPages('')
  navigate('navigateTo', `/${BELOW}`)
  navigate('navigateTo', `/${PAGE}`)
})

/** Runs a composable as if in the setup of the top page. */
function withBrowserModule<T>(setup: () => T): T {
  // Binds to the page on top at this moment, so call it before navigating to a page that covers
  // it.
  const app = createApp({})
  app.provide(pageKey, topPage()!)
  return app.runWithContext(() => effectScope().run(setup)!)
}

const later = () => new Promise(resolve => setTimeout(resolve))

it('closes a covered page when it would be shown again, never the one below it', async () => {
  const page = withBrowserModule(usePage)
  navigate('navigateTo', '/pages/rtc/invite')
  page.close()
  // Both calls wait. After `back()` the first one closes `PAGE`; the second then finds another
  // page on top and must leave it open.
  page.close()
  await later()
  expect(pages).toHaveLength(4)
  back()
  await later()
  expect(topPage()!.route.path).toBe(BELOW)
})

it('returns the result of a covered page when it would be shown again', async () => {
  const results: unknown[] = []
  navigate('navigateTo', `/${PAGE}`, { onResult: value => results.push(value) })
  const page = withBrowserModule(usePage)
  navigate('navigateTo', '/pages/rtc/invite')
  page.returnResult('paid')
  await later()
  expect(results).toEqual([])
  back()
  await later()
  expect(results[0]).toBe('paid')
  // Of five pages, `back()` closed the covering one and the returned result closed its own.
  expect(pages).toHaveLength(3)
})

it('doesn\'t ask about input that was submitted while the question was open', async () => {
  const letGo = withBrowserModule(() => guardUnsavedInput(() => true))
  expect(backGuardsAllowClosing()).toBe(false)
  expect(dialogs).toHaveLength(1)
  letGo()
  await later()
  expect(dialogs).toHaveLength(0)
  expect(backGuardsAllowClosing()).toBe(true)
})
