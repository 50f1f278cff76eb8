import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'
import { buildApp } from '../scripts/testServer'

/** Every run builds and tests the current sources, in a folder of its own. */
export default async function build() {
  const folder = mkdtempSync(join(tmpdir(), 'mivora-app-'))
  await buildApp(folder, 'test')
  process.env.E2E_APP = folder
  return () => rmSync(folder, { recursive: true, force: true })
}
