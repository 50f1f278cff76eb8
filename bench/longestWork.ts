import type { Locator, Page } from '@playwright/test'

/**
 * Returns the longest task of the page's main thread while `during` runs. CPU time is used, so that other programs
 * don't affect it.
 */
export async function longestTaskDuring(page: Page, during: () => Promise<unknown>): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  const events: { name: string, pid: number, tid: number, tdur?: number, args: { name?: string } }[] = []
  devtools.on('Tracing.dataCollected', ({ value }) => events.push(...value as unknown as typeof events))
  await devtools.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig: { includedCategories: ['devtools.timeline', 'disabled-by-default-devtools.timeline'] } })
  await during()
  const complete = new Promise(resolve => devtools.once('Tracing.tracingComplete', resolve))
  await devtools.send('Tracing.end')
  await complete
  const pages = events.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain')
  const work = events.filter(({ name, pid, tid }) => name === 'RunTask' && pages.some(page => page.pid === pid && page.tid === tid))
  return Math.max(...work.map(({ tdur = 0 }) => tdur / 1000))
}

/** Returns the longest main thread task while a list scrolls fast. */
export const longestTaskWhileScrolling = (scroller: Locator, duration_ms = 1500): Promise<number> => longestTaskDuring(scroller.page(), () =>
  scroller.evaluate((element, duration) => new Promise<void>((resolve) => {
    const start = performance.now()
    const frame = () => {
      if (performance.now() - start > duration)
        return resolve()
      element.scrollTop += 60
      requestAnimationFrame(frame)
    }
    frame()
  }), duration_ms))
