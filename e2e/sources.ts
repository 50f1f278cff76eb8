import type { Page } from '@playwright/test'
import { createServer } from 'vite'

/** Serves modules directly from the sources, so that the production build contains no code for tests and benchmarks. */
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

    /** Opens an empty page. With an address of the app, it shares the app's storage. */
    async open(page: Page, at = address): Promise<void> {
      await page.route('**/plain', route => route.fulfill({ contentType: 'text/html', body: '<title>Plain</title>' }))
      await page.goto(new URL('/plain', at).href)
    },

    /** Runs an exported function of a module inside the page. */
    run<Result>(page: Page, module: string, name: string, ...given: unknown[]): Promise<Result> {
      return page.evaluate(async ([module, name, given]) => (await import(module))[name](...given), [`${address}${module}`, name, given] as const)
    },
  }
}
