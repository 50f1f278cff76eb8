const toPromise = <Result>(request: IDBRequest<Result>) => new Promise<Result>((resolve, reject) => {
  request.onsuccess = () => resolve(request.result)
  request.onerror = () => reject(request.error)
})

const opened = new Map<string, Promise<IDBDatabase>>()

/** The key path of each object store */
type Stores = Record<string, string | string[]>

async function connect(name: string, stores: Stores): Promise<IDBDatabase> {
  const request = indexedDB.open(name, 1)
  request.onupgradeneeded = () => Object.entries(stores).forEach(([store, keyPath]) => request.result.createObjectStore(store, { keyPath }))
  const db = await toPromise(request)
  // The browser closes the connection when it deletes stored data.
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

/** Gives access to an IndexedDB database, which can store large files without loading them into memory. */
export function createIndexedDb(getName: () => string, stores: Stores) {
  return {
    async read<Result>(store: string, request: (store: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
      return toPromise(request((await open(getName(), stores)).transaction(store).objectStore(store)))
    },

    /** Runs a transaction. Resolves when the data is on the disk. */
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

/** The name of the database with files that the user has sent but the server hasn't received yet */
export const outboxNameOf = (userId: number): string => `outbox-${userId}`

export const deleteIndexedDb = (name: string): Promise<unknown> => toPromise(indexedDB.deleteDatabase(name))
