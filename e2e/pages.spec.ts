import type { Page } from '@playwright/test'
import type { BuiltPage } from '../scripts/pages'
import type { Person } from './people'
import axe from 'axe-core'
import { builtPages, FORMS, REGULAR } from '../scripts/pages'
import { inspect } from './inspect'
import { appOf, dev, onPage, onTop, open, panel } from './people'
import { expect, test } from './test'

const RULES = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa']
/** How the brand looks: white on its green and on badges */
const BRAND = /^#ffffff on #(?:09cb8f|fa5413)$/
/** Where places lie on a map the world decides, not the page. */
const PLACE = /^<button [^>]*class="marker/
/** What lies half below a bar can be scrolled out from there, as `inspect` does before it measures. */
const COVERED = 'partially obscured'

/** Waits until nothing has moved in the page for a moment; clocks and films never rest. */
function rest(page: Page): Promise<void> {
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
    /** A colour that fades changes no element. */
    const drawn = () => Promise.allSettled(document.getAnimations()
      .filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity)
      .map(({ finished }) => finished))
    await Promise.race([longest, quiet.then(drawn)])
  })
}

/** The page has to hold `axe.source`. */
async function brokenRules(page: Page): Promise<string[]> {
  const { violations } = await page.evaluate(
    rules => (window as unknown as { axe: typeof axe }).axe.run({ include: '.phone', exclude: '[inert]' }, { runOnly: rules, rules: { 'target-size': { enabled: true } }, resultTypes: ['violations'], iframes: false }),
    RULES,
  )
  return violations.flatMap(({ id, nodes }) => nodes
    .filter(({ html, any }) => id !== 'target-size' || !(PLACE.test(html) || any.some(({ message }) => message.includes(COVERED))))
    .filter(({ any }) => !any.some(({ data }) => BRAND.test(`${data?.fgColor} on ${data?.bgColor}`)))
    .map(({ html, any, all, none }) => `${[...any, ...all, ...none][0]?.message.replace(/, font size.*/, ')') ?? id}: ${html.replace(/ data-v-\w+=""/g, '').slice(0, 80)}`))
}

/** One line for each fault, though it stands in several rows and forms */
function summary(found: { form: string, line: string }[]): string {
  const kinds = new Map<string, { line: string, forms: Set<string> }>()
  for (const { form, line } of found) {
    const kind = line.replace(/"[^"]*"$|>[^<]*$/, '').replace(/[\d.]+/g, '0')
    const known = kinds.get(kind) ?? { line, forms: new Set() }
    kinds.set(kind, known)
    known.forms.add(form)
  }
  return [...kinds.values()].map(({ line, forms }) => `${line}  (${[...forms].join(', ')})`).join('\n')
}

const folderOf = ({ path }: BuiltPage) => path.split('/')[1]

for (const folder of new Set(builtPages().map(folderOf))) {
  test(`the pages of ${folder} are sound in every form`, async ({ browser, request, baseURL }) => {
    const pages = builtPages().filter(page => folderOf(page) === folder)
    const [{ forStrangers }] = pages
    test.setTimeout(30_000 + pages.length * 15_000)
    const page = forStrangers
      ? await browser.newPage()
      : await appOf(browser, await dev<Person>(request, 'signIn', { userId: REGULAR }))
    if (forStrangers)
      await page.goto('/')
    const below = forStrangers ? 'pages/auth/login_arr' : 'pages/index/index'
    await onPage(page, below)
    await page.evaluate(axe.source)
    // Why one page asks for the camera may still slide away over the next one.
    await page.locator('.strip.card').evaluate(card => (card as HTMLElement).style.display = 'none')

    const found: { form: string, line: string }[] = []
    let [at, shape] = ['', '']
    const note = (fault: string) => found.push({ form: shape, line: `${at}  ${fault}` })
    page.on('pageerror', error => note(error.message))
    page.on('console', message => message.type() === 'error' && note(`${message.text()} ${message.location().url}`))

    for (const [form, { width, height, type }] of Object.entries(FORMS)) {
      shape = form
      await page.setViewportSize({ width, height })
      await page.evaluate(type => localStorage.setItem('page_font_size', JSON.stringify(type)), type)
      for (const { path, address, isTab, asksFirst } of pages) {
        at = address
        await open(page, `/${address.replace('ORIGIN', encodeURIComponent(baseURL!))}`)
        await onPage(page, path)
        await onTop(page).locator('.scroller > *').first().waitFor({ state: 'attached' })
        await rest(page)
        // The second one scrolls.
        for (const fault of [...await brokenRules(page), ...await page.evaluate(inspect)])
          note(fault)
        await expect(async () => {
          await (isTab || asksFirst ? open(page, `/${below}`) : panel(page, 'back'))
          await expect(onTop(page)).toHaveAttribute('data-page', below, { timeout: 500 })
        }).toPass()
      }
    }
    expect(summary(found)).toBe('')
  })
}
