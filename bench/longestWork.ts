import type { Locator, Page } from '@playwright/test'

/** The longest piece of work of a page while something goes on, in the time of its own thread: what else the machine does doesn't count. */
export async function longestWorkDuring(page: Page, during: () => Promise<unknown>): Promise<number> {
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

/** The same while a finger flies through a list */
export const longestWork = (scroller: Locator, duration_ms = 1500): Promise<number> => longestWorkDuring(scroller.page(), () =>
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
