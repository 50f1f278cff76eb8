import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'
import { buildApp } from '../scripts/testServer'
import { getOrCreateAesKey } from '../server/settings'
import { SERVER_URL_PLACEHOLDER } from './phone/appFiles'

/** Every run builds and tests the current sources, in a folder of its own: for browsers, and for simulated phones. */
export default async function build() {
  const folder = mkdtempSync(join(tmpdir(), 'mivora-app-'))
  process.env.E2E_APP = join(folder, 'browser')
  process.env.E2E_PHONE_APP = join(folder, 'phone')
  await Promise.all([
    buildApp(process.env.E2E_APP, 'test'),
    buildApp(process.env.E2E_PHONE_APP, 'test', { VITE_BASE_URL: SERVER_URL_PLACEHOLDER, VITE_AES_KEY: getOrCreateAesKey() }),
  ])
  return () => rmSync(folder, { recursive: true, force: true })
}
