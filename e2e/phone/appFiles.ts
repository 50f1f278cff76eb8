import type { BrowserContext } from '@playwright/test'
import { existsSync, readFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import process from 'node:process'

/** Where Android serves the app's files. iPhones do so at `capacitor://localhost`, which Chromium can't open. */
export const APP_ORIGIN = 'https://localhost'

/** The server's URL in the app that is built for simulated phones. Each test server has its own, which replaces it. */
export const SERVER_URL_PLACEHOLDER = 'http://server.invalid'

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html',
  '.js': 'application/javascript',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
}

/** The prefix with which the app displays files that plug-ins have stored */
const STORED_FILE_PREFIX = '/_capacitor_file_'

/** Serves the app's own and its stored files as phones do, also while the phone is offline. */
export async function serveAppFiles(context: BrowserContext, serverUrl: string): Promise<void> {
  await context.route(`${APP_ORIGIN}/**`, async (route) => {
    const path = decodeURIComponent(new URL(route.request().url()).pathname)
    const isStored = path.startsWith(STORED_FILE_PREFIX)
    const file = isStored ? path.slice(STORED_FILE_PREFIX.length) : join(process.env.E2E_PHONE_APP!, extname(path) ? path : 'index.html')
    if (!existsSync(file))
      return route.fulfill({ status: 404 })
    const content = readFileSync(file)
    const body = extname(file) === '.js' ? content.toString().replaceAll(SERVER_URL_PLACEHOLDER, serverUrl) : content
    // Fails if the app was closed meanwhile.
    await route.fulfill({ contentType: CONTENT_TYPES[extname(file)] ?? 'application/octet-stream', body }).catch(() => {})
  })
}
