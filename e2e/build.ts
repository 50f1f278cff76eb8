import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'
import { buildApp } from '../scripts/world'

/** Each run tests the sources as they are, in a folder of its own. */
export default async function build() {
  const folder = mkdtempSync(join(tmpdir(), 'mivora-app-'))
  await buildApp(folder, 'test')
  process.env.E2E_APP = folder
  return () => rmSync(folder, { recursive: true, force: true })
}
