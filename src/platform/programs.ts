import { indexedFiles } from './indexed'

/** A service that runs within the app: one document with all that it needs */
export interface Program {
  id: string
  version: number
  document: string
}

const { read, write } = indexedFiles(() => 'programs', { installed: 'id' })

export const installedProgram = (id: string): Promise<Program | undefined> => read('installed', store => store.get(id))
export const installProgram = (program: Program): Promise<void> => write(store => store('installed').put(program))

export async function downloadProgram(address: string): Promise<string> {
  const reply = await fetch(address, { credentials: 'omit' })
  if (!reply.ok)
    throw new Error(`program: ${reply.status}`)
  return reply.text()
}
