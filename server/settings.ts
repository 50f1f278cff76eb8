import { randomBytes } from 'node:crypto'
import { appendFileSync, existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const LOCAL = fileURLToPath(new URL('../.env.local', import.meta.url))
const KEY_LINE = /^VITE_AES_KEY=(.{16})$/m

const keyMadeHere = () => existsSync(LOCAL) ? KEY_LINE.exec(readFileSync(LOCAL, 'utf8'))?.[1] : undefined

/**
 * The key that app and server share. A deployment sets it; on a developer's machine the first who asks
 * makes one, in a file that git ignores and that the build reads too.
 */
export function aesKey(): string {
  const key = process.env.VITE_AES_KEY || keyMadeHere()
  if (key)
    return key
  appendFileSync(LOCAL, `VITE_AES_KEY=${randomBytes(8).toString('hex')}\n`)
  return keyMadeHere()!
}

/**
 * An app for another server wants that one's key. With the key of this machine it would look well, and fail at payment
 * passwords and wherever else something travels sealed.
 */
export function checkKey({ VITE_BASE_URL: server, VITE_AES_KEY: key }: Record<string, string>): void {
  if (!server)
    aesKey()
  else if (key?.length !== 16 || (!process.env.VITE_AES_KEY && key === keyMadeHere()))
    throw new Error(`VITE_AES_KEY is missing: the 16 characters that ${server} shares with its apps`)
}
