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

    /** A page without an app on it; at an app's address it shares what that one keeps. */
    async open(page: Page, at = address): Promise<void> {
      await page.route('**/plain', route => route.fulfill({ contentType: 'text/html', body: '<title>Plain</title>' }))
      await page.goto(new URL('/plain', at).href)
    },

    /** Calls what a module exports, inside the page. */
    run<Result>(page: Page, module: string, name: string, ...given: unknown[]): Promise<Result> {
      return page.evaluate(async ([module, name, given]) => (await import(module))[name](...given), [`${address}${module}`, name, given] as const)
    },
  }
}
