const toPromise = <Result>(request: IDBRequest<Result>) => new Promise<Result>((resolve, reject) => {
  request.onsuccess = () => resolve(request.result)
  request.onerror = () => reject(request.error)
})

const connections = new Map<string, Promise<IDBDatabase>>()

/** The object stores of a database, each with its key path */
type Stores = Record<string, string | string[]>

async function connect(name: string, stores: Stores): Promise<IDBDatabase> {
  const request = indexedDB.open(name, 1)
  request.onupgradeneeded = () => Object.entries(stores).forEach(([store, keyPath]) => request.result.createObjectStore(store, { keyPath }))
  const db = await toPromise(request)
  // The browser closes the connection when it deletes stored data; the next access must open another one.
  db.onclose = () => connections.delete(name)
  db.onversionchange = () => {
    db.close()
    connections.delete(name)
  }
  return db
}

function open(name: string, stores: Stores): Promise<IDBDatabase> {
  if (!connections.has(name)) {
    connections.set(name, connect(name, stores).catch((error) => {
      connections.delete(name)
      throw error
    }))
  }
  return connections.get(name)!
}

/**
 * Returns functions that read and write an IndexedDB database, which is opened when first needed. It can store large
 * files without loading them into memory.
 */
export function createIndexedDb(getName: () => string, stores: Stores) {
  return {
    async read<Result>(store: string, request: (store: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
      return toPromise(request((await open(getName(), stores)).transaction(store).objectStore(store)))
    },

    /** Runs `work` in a transaction. Resolves when its changes are on the disk. */
    async write(work: (store: (name: string) => IDBObjectStore) => void): Promise<void> {
      const change = (await open(getName(), stores)).transaction(Object.keys(stores), 'readwrite', { durability: 'strict' })
      work(store => change.objectStore(store))
      await new Promise<void>((resolve, reject) => {
        change.oncomplete = () => resolve()
        change.onabort = () => reject(change.error)
      })
    },
  }
}

/** Returns the name of the database with the files that a user has sent but the server hasn't received yet. */
export const outboxDbNameOf = (userId: number): string => `outbox-${userId}`

export const deleteIndexedDb = (name: string): Promise<unknown> => toPromise(indexedDB.deleteDatabase(name))
