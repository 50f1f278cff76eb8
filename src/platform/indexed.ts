const done = <Result>(request: IDBRequest<Result>) => new Promise<Result>((resolve, reject) => {
  request.onsuccess = () => resolve(request.result)
  request.onerror = () => reject(request.error)
})

const opened = new Map<string, Promise<IDBDatabase>>()

/** What identifies a record of each store */
type Stores = Record<string, string | string[]>

async function connect(name: string, stores: Stores): Promise<IDBDatabase> {
  const request = indexedDB.open(name, 1)
  request.onupgradeneeded = () => Object.entries(stores).forEach(([store, keyPath]) => request.result.createObjectStore(store, { keyPath }))
  const db = await done(request)
  // The browser ends the connection when it clears what it stored.
  db.onclose = () => opened.delete(name)
  db.onversionchange = () => {
    db.close()
    opened.delete(name)
  }
  return db
}

function open(name: string, stores: Stores): Promise<IDBDatabase> {
  if (!opened.has(name)) {
    opened.set(name, connect(name, stores).catch((error) => {
      opened.delete(name)
      throw error
    }))
  }
  return opened.get(name)!
}

/** Files in the browser's own database, which holds them on the disk and never wholly in memory */
export function indexedFiles(nameNow: () => string, stores: Stores) {
  return {
    async read<Result>(store: string, ask: (store: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
      return done(ask((await open(nameNow(), stores)).transaction(store).objectStore(store)))
    },

    /** All of it or nothing; resolves when it is on the disk, not before. */
    async write(work: (store: (name: string) => IDBObjectStore) => void): Promise<void> {
      const change = (await open(nameNow(), stores)).transaction(Object.keys(stores), 'readwrite', { durability: 'strict' })
      work(store => change.objectStore(store))
      await new Promise<void>((resolve, reject) => {
        change.oncomplete = () => resolve()
        change.onabort = () => reject(change.error)
      })
    },
  }
}

/** Holds what a user has picked and the server doesn't have yet */
export const outboxOf = (userId: number): string => `outbox-${userId}`

export const eraseIndexed = (name: string): Promise<unknown> => done(indexedDB.deleteDatabase(name))
