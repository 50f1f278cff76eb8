import { spawn } from 'node:child_process'
import { readdirSync, readFileSync, watch } from 'node:fs'
import { join } from 'node:path'
import process from 'node:process'
import { ensurePackages } from './install.mjs'

ensurePackages()

// With `LIVE`, open pages and the server follow the sources, and live rooms get sample activity. Off: `LIVE= npm start`
const env = { LIVE: 'yes', ...process.env }
const followsSources = !!env.LIVE && env.NODE_ENV !== 'production'

let server
let hasListened = false
let isRestarting = false
let isEnding = false

function startServer() {
  if (followsSources)
    watchServerCode()
  isRestarting = false
  // The channel ends the server if this process crashes.
  server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], { stdio: ['inherit', 'inherit', 'inherit', 'ipc'], env })
  server.on('message', () => hasListened = true)
  server.on('exit', (code) => {
    server = undefined
    if (isRestarting && !isEnding)
      startServer()
    else if (followsSources && hasListened && code && !isEnding)
      console.log('服务器已停止，代码改动后会重新启动。')
    else
      process.exit(code ?? 0)
  })
}

function restartServer() {
  if (!server)
    return startServer()
  isRestarting = true
  // The server saves its data before it exits.
  server.kill()
}

/** Leaves out tests and the temporary files of editors. Names without an ending are those of new folders. */
const CODE_NAME = /^[\w-]+(?:\.(?:ts|json))?$/
/** Read only once, because another branch may not have this file. */
const codeFolders = JSON.parse(readFileSync('server/codeFolders.json', 'utf8'))
/** An editor or version control may write many files at once. */
const RESTART_DELAY_MS = 200

let watchers = []
let restartTimer

/**
 * Restarts the server when its code changes. Watches each folder by itself, because on Linux a recursive watcher misses
 * files that an editor replaces.
 */
function watchServerCode() {
  watchers.forEach(watcher => watcher.close())
  const folders = codeFolders.flatMap(folder =>
    [folder, ...readdirSync(folder, { recursive: true, withFileTypes: true }).filter(entry => entry.isDirectory()).map(({ parentPath, name }) => join(parentPath, name))])
  watchers = folders.map(folder => watch(folder, (_, name) => {
    if (!CODE_NAME.test(name))
      return
    clearTimeout(restartTimer)
    restartTimer = setTimeout(restartServer, RESTART_DELAY_MS)
  }).on('error', () => {}))
}

startServer()
// Ctrl+C also reaches the server, which saves its data and exits; this process follows it.
process.on('SIGINT', () => {
  isEnding = true
  if (!server)
    process.exit()
})
process.on('SIGTERM', () => {
  isEnding = true
  server ? server.kill() : process.exit()
})
