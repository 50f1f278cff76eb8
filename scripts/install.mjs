import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, statSync } from 'node:fs'
import process from 'node:process'

/** Runs a command in the open and ends everything when it fails. */
export function run(command, args, options = {}) {
  const { status } = spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32', ...options })
  if (status !== 0)
    process.exit(status ?? 1)
}

/** Runs a command beside others and keeps what it says. */
export function runAside(command, args, options = {}) {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { shell: process.platform === 'win32', ...options })
    let said = ''
    for (const stream of [child.stdout, child.stderr])
      stream.setEncoding('utf8').on('data', text => said += text)
    child.on('error', reject)
    child.on('close', status => resolve({ failed: status !== 0, said }))
  })
}

const age = path => existsSync(path) ? statSync(path).mtimeMs : 0

/** Installs the packages when they are missing or older than the lock file. */
export function ensurePackages() {
  if (age('node_modules/.package-lock.json') < age('package-lock.json'))
    run('npm', ['ci', '--include=dev', '--loglevel=error'])
}

const found = command => spawnSync('which', [command], { encoding: 'utf8' }).stdout?.trim()

/** The path of a Chromium: a setting, the system's, or the one that the test runner brings along. The packages may be installed meanwhile. */
export async function ensureBrowser() {
  const known = process.env.CHROMIUM || found('chromium') || found('chromium-browser') || found('google-chrome')
  if (known)
    return known
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    const install = 'apt-get update -qq && apt-get install -y -qq chromium fonts-noto-cjk'
    // Whatever ends this process meanwhile, the system's packages are left whole.
    const installing = spawn('sh', ['-c', install], { stdio: ['ignore', 'ignore', 'inherit'], env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } })
    const [status] = await once(installing, 'exit')
    if (status !== 0)
      process.exit(1)
    return found('chromium')
  }
  await new Promise(setImmediate)
  const { chromium } = await import('@playwright/test')
  if (!existsSync(chromium.executablePath()))
    run('npx', ['playwright', 'install', 'chromium'])
  return chromium.executablePath()
}
