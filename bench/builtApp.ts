import type { BrowserContext } from '@playwright/test'
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import process from 'node:process'
import { chromium } from '@playwright/test'
import { build } from 'vite'
import { startServer } from '../server/server'

export interface Person {
  user: { id: number }
  token: string
}

export interface BuiltApp {
  /** The address of the server */
  baseURL: string
  /** Sends a request to the server's development endpoints */
  dev: <Answer>(path: string, body: object) => Promise<Answer>
  /** Opens a browser in which the person is signed in */
  openBrowserOf: (person: Person) => Promise<BrowserContext>
  /** Adds a bare page to the folder of the built app, as a yardstick for the speed of the app's own pages */
  addPage: (name: string, html: string) => void
  /** Opens the browser of a new user whose backlog contains one message from each of `friends` friends */
  openBrowserWithBacklog: (friends: number) => Promise<{ context: BrowserContext, userId: number }>
}

/**
 * Runs measurements against the production build, with a server of its own and browsers that store their data on disk.
 * `args` are passed to the browsers. To reuse one build for several runs, set `DIST` to its folder.
 */
export async function withBuiltApp<Measured>(measure: (app: BuiltApp) => Promise<Measured>, args: string[] = []): Promise<Measured> {
  const folder = mkdtempSync(`${tmpdir()}/bench-app-`)
  if (process.env.DIST)
    cpSync(process.env.DIST, `${folder}/dist`, { recursive: true })
  else
    await build({ build: { outDir: `${folder}/dist` }, logLevel: 'error' })
  const server = await startServer({ port: 0, world: `${folder}/world`, dist: `${folder}/dist`, development: true })
  const { port } = server.server.address() as { port: number }
  const baseURL = `http://localhost:${port}`
  const browsers: BrowserContext[] = []

  async function dev<Answer>(path: string, body: object): Promise<Answer> {
    const reply = await fetch(baseURL + path, { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) })
    return (await reply.json() as { data: Answer }).data
  }

  async function openBrowserOf({ user, token }: Person) {
    const context = await chromium.launchPersistentContext(`${folder}/${user.id}`, {
      executablePath: process.env.CHROMIUM || '/usr/bin/chromium',
      args,
      baseURL,
      viewport: { width: 390, height: 844 },
      hasTouch: true,
    })
    browsers.push(context)
    // The compiler wraps functions in calls of `__name`, which doesn't exist in the page.
    await context.addInitScript('globalThis.__name = value => value')
    await context.addInitScript(({ user, token }) => {
      localStorage.setItem('accessToken', JSON.stringify(token))
      localStorage.setItem('user', JSON.stringify(user))
    }, { user, token })
    return context
  }

  async function openBrowserWithBacklog(friends: number) {
    const person = await dev<Person>('/dev/user', { telephone: `1390000${String(friends).padStart(4, '0')}`, name: '林夏' })
    await dev('/dev/fill', { userId: person.user.id, chats: friends, messages: friends })
    return { context: await openBrowserOf(person), userId: person.user.id }
  }

  try {
    return await measure({ baseURL, dev, openBrowserOf, openBrowserWithBacklog, addPage: (name, html) => writeFileSync(`${folder}/dist/${name}`, html) })
  }
  finally {
    await Promise.all(browsers.map(browser => browser.close()))
    await server.close()
    rmSync(folder, { recursive: true, force: true })
  }
}
