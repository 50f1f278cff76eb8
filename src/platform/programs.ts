import { indexedFiles } from './indexed'

/** A service that runs within the app: one document with all that it needs */
export interface Program {
  id: string
  version: number
  document: string
  /** It has run here: a proxy's page, which looks like a document too, never says so. */
  isReady?: boolean
}

const { read, write } = indexedFiles(() => 'programs', { installed: 'id' })

export const installedProgram = (id: string): Promise<Program | undefined> => read('installed', store => store.get(id))
export const installProgram = (program: Program): Promise<void> => write(store => store('installed').put(program))

export async function downloadProgram(address: string): Promise<string> {
  const reply = await fetch(address, { credentials: 'omit' })
  const document = await reply.text()
  // Some servers refuse with a good status, and a refusal must not be installed.
  if (!reply.ok || !/^\s*</.test(document))
    throw new Error(`program: ${reply.status}`)
  return document
}
