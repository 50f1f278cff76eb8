import type { Page } from '@playwright/test'
import { createServer } from 'vite'

/** Serves the modules straight from their sources, so that the built app holds nothing for tests and measurements. */
export async function serveSources(port: number) {
  const server = await createServer({
    cacheDir: `node_modules/.cache/sources-${port}`,
    server: { port, hmr: false, ws: false },
    logLevel: 'error',
  })
  await server.listen()
  const [address] = server.resolvedUrls!.local

  return {
    close: () => server.close(),

    /** A page without an app on it */
    async open(page: Page): Promise<void> {
      await page.route('**/plain', route => route.fulfill({ contentType: 'text/html', body: '<title>Plain</title>' }))
      await page.goto(`${address}plain`)
    },

    /** Calls what a module exports, inside the page. */
    run<Result>(page: Page, module: string, name: string, ...given: unknown[]): Promise<Result> {
      return page.evaluate(async ([module, name, given]) => (await import(module))[name](...given), [`${address}${module}`, name, given] as const)
    },
  }
}
