import { beforeEach, expect, it } from 'vitest'
import { createApp, effectScope } from 'vue'
import { keepWritten } from './fields/keepWritten'
import { dialogs } from './overlays'
import { pageKey, usePage } from './page'
import { back, interceptNavigation, mayLeave, navigate, openFirst, pages, topPage } from './stack/stack'

const BELOW = 'pages/dialog/index'
const PAGE = 'pages/member/emoticons'

beforeEach(() => {
  interceptNavigation(() => true)
  pages.splice(0)
  openFirst('')
  navigate('navigateTo', `/${BELOW}`)
  navigate('navigateTo', `/${PAGE}`)
})

/** Does what the setup of the top page would. */
function inPage<T>(setup: () => T): T {
  const app = createApp({})
  app.provide(pageKey, topPage()!)
  return app.runWithContext(() => effectScope().run(setup)!)
}

const later = () => new Promise(resolve => setTimeout(resolve))

it('closes a covered page when it would show again, and never the one below it', async () => {
  const page = inPage(usePage)
  navigate('navigateTo', '/pages/rtc/invite')
  page.close()
  page.close()
  await later()
  expect(pages).toHaveLength(4)
  back()
  await later()
  expect(topPage()!.route.path).toBe(BELOW)
})

it('asks nobody about what has left while the question stood', async () => {
  const letGo = inPage(() => keepWritten(() => true))
  expect(mayLeave()).toBe(false)
  expect(dialogs).toHaveLength(1)
  letGo()
  await later()
  expect(dialogs).toHaveLength(0)
  expect(mayLeave()).toBe(true)
})
