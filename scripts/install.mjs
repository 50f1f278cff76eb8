import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, statSync } from 'node:fs'
import process from 'node:process'

/** Runs a command with its output visible, and exits if it fails. */
export function runOrExit(command, args, options = {}) {
  const { status } = spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32', ...options })
  if (status !== 0)
    process.exit(status ?? 1)
}

/** Runs a command in parallel and collects its output. */
export function runAndCaptureOutput(command, args, options = {}) {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { shell: process.platform === 'win32', ...options })
    let output = ''
    for (const stream of [child.stdout, child.stderr])
      stream.setEncoding('utf8').on('data', text => output += text)
    child.on('error', reject)
    child.on('close', status => resolve({ failed: status !== 0, output }))
  })
}

const modifiedAt = path => existsSync(path) ? statSync(path).mtimeMs : 0

/** Installs the packages when they are missing or older than the lock file. */
export function ensurePackages() {
  if (modifiedAt('node_modules/.package-lock.json') < modifiedAt('package-lock.json'))
    runOrExit('npm', ['ci', '--include=dev', '--loglevel=error'])
}

const findCommand = command => spawnSync('which', [command], { encoding: 'utf8' }).stdout?.trim()

/**
 * Returns the path of the browser for tests: from the environment, from the system, or the one of the test runner,
 * which may be downloaded first. `ensurePackages` can run at the same time.
 */
export async function findOrInstallBrowser() {
  const existing = process.env.CHROMIUM || findCommand('chromium') || findCommand('chromium-browser') || findCommand('google-chrome')
  if (existing)
    return existing
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    const install = 'apt-get update -qq && apt-get install -y -qq chromium fonts-noto-cjk'
    // Runs in a process of its own, so that stopping this script doesn't interrupt the package manager.
    const installing = spawn('sh', ['-c', install], { stdio: ['ignore', 'ignore', 'inherit'], env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } })
    const [status] = await once(installing, 'exit')
    if (status !== 0)
      process.exit(1)
    return findCommand('chromium')
  }
  await new Promise(setImmediate)
  const { chromium } = await import('@playwright/test')
  if (!existsSync(chromium.executablePath()))
    runOrExit('npx', ['playwright', 'install', 'chromium'])
  return chromium.executablePath()
}
