import type { Database } from '@/db/database'
import { createPinia, setActivePinia } from 'pinia'
import { initDb } from '@/db/currentDatabase'
import { openMemoryDatabase } from '@/db/drivers/memory'
import { useUser } from '@/store/user'

/** Replaces `localStorage` in Node.js. */
const storage = new Map<string, string>()
globalThis.localStorage ??= {
  getItem: (key: string) => storage.get(key) ?? null,
  setItem: (key: string, text: string) => void storage.set(key, text),
  removeItem: (key: string) => void storage.delete(key),
  key: (place: number) => [...storage.keys()][place],
  get length() {
    return storage.size
  },
} as Storage

/** Signs a test user in with an in-memory database. */
export function signInForTest(id: number, name: string): Promise<Database> {
  setActivePinia(createPinia())
  useUser().user = { id, name, telephone: '' }
  return initDb(id, openMemoryDatabase)
}
