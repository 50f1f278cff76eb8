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
  /** Where the server answers */
  baseURL: string
  /** A request of the development panel */
  dev: <Answer>(path: string, body: object) => Promise<Answer>
  /** A browser in which that person is signed in */
  browserOf: (person: Person) => Promise<BrowserContext>
  /** A page beside the app, to measure it against */
  addPage: (name: string, html: string) => void
  /** The browser of a new user whose backlog holds one message from each of so many friends */
  browserWith: (friends: number) => Promise<{ context: BrowserContext, userId: number }>
}

/**
 * The app as people get it, on a server of its own, in browsers with their profiles on the disk. `args` are for the browsers.
 * Several measures can share one build: `DIST` names its folder.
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

  async function browserOf({ user, token }: Person) {
    const context = await chromium.launchPersistentContext(`${folder}/${user.id}`, {
      executablePath: process.env.CHROMIUM || '/usr/bin/chromium',
      args,
      baseURL,
      viewport: { width: 390, height: 844 },
      hasTouch: true,
    })
    browsers.push(context)
    // What tsx compiles calls this around each function, also in the page.
    await context.addInitScript('globalThis.__name = value => value')
    await context.addInitScript(({ user, token }) => {
      localStorage.setItem('accessToken', JSON.stringify(token))
      localStorage.setItem('user', JSON.stringify(user))
    }, { user, token })
    return context
  }

  async function browserWith(friends: number) {
    const person = await dev<Person>('/dev/user', { telephone: `1390000${String(friends).padStart(4, '0')}`, name: '林夏' })
    await dev('/dev/fill', { userId: person.user.id, chats: friends, messages: friends })
    return { context: await browserOf(person), userId: person.user.id }
  }

  try {
    return await measure({ baseURL, dev, browserOf, browserWith, addPage: (name, html) => writeFileSync(`${folder}/dist/${name}`, html) })
  }
  finally {
    await Promise.all(browsers.map(browser => browser.close()))
    await server.close()
    rmSync(folder, { recursive: true, force: true })
  }
}
