import type { Page } from '@playwright/test'
import { FRAME_MS } from './frameTime'

/**
 * Opens an address, waits `rest` ms and goes back. Returns the time until an element matching `drawn` was displayed,
 * in milliseconds.
 */
export async function timeToOpen(page: Page, address: string, drawn: string, rest = 0): Promise<number> {
  const took = await page.evaluate(({ address, drawn, frame }) => new Promise<number>((resolve) => {
    const start = performance.now()
    const changes = new MutationObserver(() => {
      if (!document.querySelector(drawn))
        return
      changes.disconnect()
      const stood = performance.now()
      requestAnimationFrame(() => {
        const drawing = performance.now()
        setTimeout(() => resolve(stood - start + frame + performance.now() - drawing))
      })
    })
    changes.observe(document, { childList: true, subtree: true })
    location.hash = address
  }), { address, drawn, frame: FRAME_MS })
  await page.waitForTimeout(rest)
  await page.goBack()
  await page.waitForSelector(drawn, { state: 'detached' })
  return took
}
