import type { Database } from '@/db/engine'
import { createPinia, setActivePinia } from 'pinia'
import { open } from '@/db/drivers/memory'
import { initDb } from '@/db/session'
import { useUser } from '@/store/user'

/** What a page's storage is to tests outside of a browser */
const kept = new Map<string, string>()
globalThis.localStorage ??= {
  getItem: (key: string) => kept.get(key) ?? null,
  setItem: (key: string, text: string) => void kept.set(key, text),
  removeItem: (key: string) => void kept.delete(key),
  key: (place: number) => [...kept.keys()][place],
  get length() {
    return kept.size
  },
} as Storage

/** For tests: signs a user in on a fresh page, with their database in memory. */
export function signInForTest(id: number, name: string): Promise<Database> {
  setActivePinia(createPinia())
  useUser().user = { id, name, telephone: '' }
  return initDb(id, open)
}
