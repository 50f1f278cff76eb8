import { createIndexedDb } from './indexedDb'

/** An installed mini-program: a single HTML document */
export interface InstalledMiniProgram {
  id: string
  version: number
  document: string
  /** Whether the mini-program has reported that it works, which proves that the document isn't a proxy's error page */
  isReady?: boolean
}

const { read, write } = createIndexedDb(() => 'programs', { installed: 'id' })

export const findInstalledMiniProgram = (id: string): Promise<InstalledMiniProgram | undefined> => read('installed', store => store.get(id))
export const saveMiniProgram = (program: InstalledMiniProgram): Promise<void> => write(store => store('installed').put(program))

export async function fetchMiniProgramHtml(address: string): Promise<string> {
  const reply = await fetch(address, { credentials: 'omit' })
  const document = await reply.text()
  // Some servers send an error text with status 200, which mustn't be installed as a mini-program.
  if (!reply.ok || !/^\s*</.test(document))
    throw new Error(`program: ${reply.status}`)
  return document
}
