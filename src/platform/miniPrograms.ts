import { createIndexedDb } from './indexedDb'

/** An installed mini-program: a single HTML document */
export interface InstalledProgram {
  id: string
  version: number
  document: string
  /** Whether it has started successfully, which proves that the document isn't a proxy's error page */
  isReady?: boolean
}

const { read, write } = createIndexedDb(() => 'programs', { installed: 'id' })

export const findInstalledProgram = (id: string): Promise<InstalledProgram | undefined> => read('installed', store => store.get(id))
export const installProgram = (program: InstalledProgram): Promise<void> => write(store => store('installed').put(program))

export async function downloadProgram(address: string): Promise<string> {
  const reply = await fetch(address, { credentials: 'omit' })
  const document = await reply.text()
  // Some servers report errors with status 200; those mustn't be installed.
  if (!reply.ok || !/^\s*</.test(document))
    throw new Error(`program: ${reply.status}`)
  return document
}
