import { randomBytes } from 'node:crypto'
import { appendFileSync, existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const LOCAL_ENV_FILE = fileURLToPath(new URL('../.env.local', import.meta.url))
const KEY_LINE = /^VITE_AES_KEY=(.{16})$/m

const readLocalEnv = () => existsSync(LOCAL_ENV_FILE) ? readFileSync(LOCAL_ENV_FILE, 'utf8') : ''
const readLocalKey = () => KEY_LINE.exec(readLocalEnv())?.[1]

/**
 * Returns the encryption key that app and server share. Deployments set it as an environment variable. In development
 * it's created on first use, in `.env.local`, which the app's build reads, too.
 */
export function getOrCreateAesKey(): string {
  const key = process.env.VITE_AES_KEY || readLocalKey()
  if (key)
    return key
  const isLastLineOpen = /[^\n]$/.test(readLocalEnv())
  appendFileSync(LOCAL_ENV_FILE, `${isLastLineOpen ? '\n' : ''}VITE_AES_KEY=${randomBytes(8).toString('hex')}\n`)
  return readLocalKey()!
}

/**
 * Throws when an app for another server is built without that server's key. With this machine's key such an app would
 * seem to work, but fail at payment passwords and all other encrypted fields.
 */
export function ensureBuildHasServerKey({ VITE_BASE_URL: server, VITE_AES_KEY: key }: Record<string, string>): void {
  if (!server)
    getOrCreateAesKey()
  else if (key?.length !== 16 || (!process.env.VITE_AES_KEY && key === readLocalKey()))
    throw new Error(`VITE_AES_KEY is missing: the 16 characters that ${server} shares with its apps`)
}
