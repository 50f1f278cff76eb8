import { randomBytes } from 'node:crypto'
import { appendFileSync, existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const LOCAL = fileURLToPath(new URL('../.env.local', import.meta.url))
const KEY_LINE = /^VITE_AES_KEY=(.{16})$/m

/**
 * The key that app and server share. A deployment sets it; on a developer's machine the first who asks
 * makes one, in a file that git ignores and that the build reads too.
 */
export function aesKey(): string {
  const written = () => existsSync(LOCAL) ? KEY_LINE.exec(readFileSync(LOCAL, 'utf8'))?.[1] : undefined
  const key = process.env.VITE_AES_KEY || written()
  if (key)
    return key
  appendFileSync(LOCAL, `VITE_AES_KEY=${randomBytes(8).toString('hex')}\n`)
  return written()!
}
