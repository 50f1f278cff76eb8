import type { Page } from '@playwright/test'
import type { PageToOpen } from '../scripts/pages'
import type { Person } from './people'
import axe from 'axe-core'
import { DISPLAY_MODES, listPages, SEEDED_USER_ID } from '../scripts/pages'
import { findLayoutProblems } from './findLayoutProblems'
import { devRequest, expectPage, openApp, openPage, simulatePhoneEvent, topPage } from './people'
import { expect, test } from './test'

const ACCESSIBILITY_RULES = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa']
/** Allowed contrasts of the brand's colours: white on green, and white on badges */
const BRAND = /^#ffffff on #(?:09cb8f|fa5413)$/
/** Map markers may be close together, because their positions are given. */
const MAP_MARKER = /^<button [^>]*class="marker/
/** Elements partly covered by a bar can be scrolled into view, which `findLayoutProblems` checks. */
const COVERED = 'partially obscured'

/** Waits until the page has stopped changing, at most two seconds. Endless animations don't count. */
function waitForAnimations(page: Page): Promise<void> {
  return page.evaluate(async () => {
    const QUIET_MS = 150
    const LONGEST_MS = 2000
    const longest = new Promise<void>(resolve => setTimeout(resolve, LONGEST_MS))
    const quiet = new Promise<void>((resolve) => {
      let timer = setTimeout(resolve, QUIET_MS)
      const changes = new MutationObserver(() => {
        clearTimeout(timer)
        timer = setTimeout(resolve, QUIET_MS)
      })
      changes.observe(document.querySelector('.phone')!, { subtree: true, childList: true, attributes: true, characterData: true })
      longest.then(() => changes.disconnect())
    })
    /** Colour transitions don't change any element, so they have to be checked separately. */
    const drawn = () => Promise.allSettled(document.getAnimations()
      .filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity)
      .map(({ finished }) => finished))
    await Promise.race([longest, quiet.then(drawn)])
  })
}

/** Returns the page's accessibility problems. `axe.source` must have been loaded in the page before. */
async function findAccessibilityProblems(page: Page): Promise<string[]> {
  const { violations } = await page.evaluate(
    rules => (window as unknown as { axe: typeof axe }).axe.run({ include: '.phone', exclude: '[inert]' }, { runOnly: rules, rules: { 'target-size': { enabled: true } }, resultTypes: ['violations'], iframes: false }),
    ACCESSIBILITY_RULES,
  )
  return violations.flatMap(({ id, nodes }) => nodes
    .filter(({ html, any }) => id !== 'target-size' || !(MAP_MARKER.test(html) || any.some(({ message }) => message.includes(COVERED))))
    .filter(({ any }) => !any.some(({ data }) => BRAND.test(`${data?.fgColor} on ${data?.bgColor}`)))
    .map(({ html, any, all, none }) => `${[...any, ...all, ...none][0]?.message.replace(/, font size.*/, ')') ?? id}: ${html.replace(/ data-v-\w+=""/g, '').slice(0, 80)}`))
}

/** Lists each problem once, even if it occurs in several rows and screen sizes. */
function summarize(found: { form: string, line: string }[]): string {
  const kinds = new Map<string, { line: string, forms: Set<string> }>()
  for (const { form, line } of found) {
    const kind = line.replace(/"[^"]*"$|>[^<]*$/, '').replace(/[\d.]+/g, '0')
    const known = kinds.get(kind) ?? { line, forms: new Set() }
    kinds.set(kind, known)
    known.forms.add(form)
  }
  return [...kinds.values()].map(({ line, forms }) => `${line}  (${[...forms].join(', ')})`).join('\n')
}

const folderOf = ({ path }: PageToOpen) => path.split('/')[1]

for (const folder of new Set(listPages().map(folderOf))) {
  test(`the pages of ${folder} are sound in every form`, async ({ browser, request, baseURL }) => {
    const pages = listPages().filter(page => folderOf(page) === folder)
    const [{ withoutSignIn }] = pages
    test.setTimeout(30_000 + pages.length * 15_000)
    const page = withoutSignIn
      ? await browser.newPage()
      : await openApp(browser, await devRequest<Person>(request, 'signIn', { userId: SEEDED_USER_ID }))
    if (withoutSignIn)
      await page.goto('/')
    const below = withoutSignIn ? 'pages/auth/login_arr' : 'pages/index/index'
    await expectPage(page, below)
    await page.evaluate(axe.source)
    // Hides explanations of permissions, which may still cover the top of the next page.
    await page.locator('.strip.card').evaluate(card => (card as HTMLElement).style.display = 'none')

    const found: { form: string, line: string }[] = []
    let [at, shape] = ['', '']
    const note = (fault: string) => found.push({ form: shape, line: `${at}  ${fault}` })
    page.on('pageerror', error => note(error.message))
    page.on('console', message => message.type() === 'error' && note(`${message.text()} ${message.location().url}`))

    for (const [form, { width, height, type }] of Object.entries(DISPLAY_MODES)) {
      shape = form
      await page.setViewportSize({ width, height })
      await page.evaluate(type => localStorage.setItem('page_font_size', JSON.stringify(type)), type)
      for (const { path, address, isTab, confirmsLeaving } of pages) {
        at = address
        await openPage(page, `/${address.replace('ORIGIN', encodeURIComponent(baseURL!))}`)
        await expectPage(page, path)
        await topPage(page).locator('.scroller > *').first().waitFor({ state: 'attached' })
        await waitForAnimations(page)
        // `findLayoutProblems` scrolls the page, so it runs after the accessibility check.
        for (const fault of [...await findAccessibilityProblems(page), ...await page.evaluate(findLayoutProblems)])
          note(fault)
        await expect(async () => {
          await (isTab || confirmsLeaving ? openPage(page, `/${below}`) : simulatePhoneEvent(page, 'back'))
          await expect(topPage(page)).toHaveAttribute('data-page', below, { timeout: 500 })
        }).toPass()
      }
    }
    expect(summarize(found)).toBe('')
  })
}
