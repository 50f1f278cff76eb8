import { spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import process from 'node:process'

/** Runs a command in the open and ends everything when it fails. */
export function run(command, args, options = {}) {
  const { status } = spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32', ...options })
  if (status !== 0)
    process.exit(status ?? 1)
}

const age = path => existsSync(path) ? statSync(path).mtimeMs : 0

/** Installs the packages when they are missing or older than the lock file. */
export function ensurePackages() {
  if (age('node_modules/.package-lock.json') < age('package-lock.json'))
    run('npm', ['ci'])
}

const found = command => spawnSync('which', [command], { encoding: 'utf8' }).stdout?.trim()

/** The path of a Chromium: a setting, the system's, or the one that the test runner brings along. */
export async function ensureBrowser() {
  const known = process.env.CHROMIUM || found('chromium') || found('chromium-browser') || found('google-chrome')
  if (known)
    return known
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    run('apt-get', ['update', '-qq'])
    run('apt-get', ['install', '-y', '-qq', 'chromium', 'fonts-noto-cjk'], { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } })
    return found('chromium')
  }
  const { chromium } = await import('@playwright/test')
  if (!existsSync(chromium.executablePath()))
    run('npx', ['playwright', 'install', 'chromium'])
  return chromium.executablePath()
}
