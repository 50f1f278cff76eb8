/*
 * Runs the app's own modules in a test against a local server, with storage and a database that
 * outlive each run. A `Device` keeps the stored values, and each `start()` loads the modules
 * afresh, opens the user's database file and returns what a test needs to drive that run. Start
 * the server first, so that the stubbed addresses are in place when the modules load. `kill` ends
 * a run abruptly, after which `start()` can be called again.
 */
import type { TestServer } from '../../server/testing'
import type { createDatabaseFromDriver as CreateDatabase } from '@/db/connection'
import type { Driver, OpenDatabase } from '@/db/database'
import type { CurrentUser } from '@/wire/user'
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { vi } from 'vitest'
import { WebSocket } from 'ws'
import { createStatementRunner } from '@/db/drivers/sqlite'
import { startTestServer } from '../../server/testing'

/** Starts a local server and points the tested apps to it. */
export async function startLocalServerForApps(Socket: typeof WebSocket = WebSocket): Promise<TestServer> {
  const server = await startTestServer()
  vi.stubEnv('VITE_BASE_URL', server.origin())
  // Only the first match is replaced, so an origin with http gets ws, and one with https gets wss.
  vi.stubEnv('VITE_IM_HOST', `${server.origin().replace('http', 'ws')}/im`)
  vi.stubGlobal('WebSocket', Socket)
  return server
}

/**
 * Shared by all devices and untouched by `resetModules`, so a restarted app finds the database
 * file of the run before. Devices with the same user id share a file too.
 */
const engine = sqlite3InitModule()

/** A user's phone or browser, whose storage survives restarts of the app */
export class Device {
  /**
   * Values are kept as JSON text, so each read returns a new object and a run can't change stored
   * data by mutating what it has read.
   */
  private readonly storage = new Map<string, string>()
  private crash = () => {}

  constructor(readonly user: CurrentUser, token: string) {
    this.storage.set('accessToken', JSON.stringify(token))
    this.storage.set('user', JSON.stringify(user))
  }

  read(key: string): unknown {
    return this.storage.has(key) ? JSON.parse(this.storage.get(key)!) : undefined
  }

  private readonly mockStorage = () => ({
    getStoredValue: (key: string) => this.read(key),
    setStoredValue: (key: string, value: unknown) => this.storage.set(key, JSON.stringify(value)),
    removeStoredValue: (key: string) => this.storage.delete(key),
    listStoredKeys: () => [...this.storage.keys()],
  })

  /** Opens the database for one run of the app. After a kill, its pending queries never resolve. */
  private readonly openFile = (createDatabase: typeof CreateDatabase): OpenDatabase => async (userId) => {
    const sqlite3 = await engine
    const file = createStatementRunner(sqlite3, new sqlite3.oo1.DB(`/xxx_${userId}.db`, 'c'))
    let killed = false
    // Tests `killed` twice: at the call, and again just before the work runs, because a kill may
    // come in between. A promise that stays pending imitates a dead process; a rejection would let
    // the app's error handling run on. The `then` also turns an error thrown by the work into a
    // rejection.
    const unlessKilled = <T>(work: () => T) => killed ? new Promise<T>(() => {}) : Promise.resolve().then(() => killed ? new Promise<T>(() => {}) : work())
    const control = (sql: string) => () => unlessKilled(() => file.batch([{ sql }], false))
    // Replaced at each opening, so a kill hits the database opened last. The flag belongs to one
    // opening: old queries stay pending while the next run works.
    this.crash = () => {
      killed = true
      file.close()
    }
    return createDatabase(userId, {
      all: (sql, values) => unlessKilled(() => file.all(sql, values)),
      batch: (statements, needsTransaction) => unlessKilled(() => file.batch(statements, needsTransaction)),
      begin: control('BEGIN IMMEDIATE'),
      commit: control('COMMIT'),
      rollback: control('ROLLBACK'),
      close: () => unlessKilled(() => file.close()),
    } as Driver)
  }

  /** Starts the app with fresh modules and the stored user signed in. */
  async start() {
    vi.resetModules()
    // `doMock` affects only later imports, so the app's modules are imported dynamically below
    // this line.
    vi.doMock('@/platform/storage', this.mockStorage)
    const pinia = await import('pinia')
    // The stores need an active Pinia before the first `use...()` call, and a new one carries no
    // state over from the last run.
    pinia.setActivePinia(pinia.createPinia())
    const { initDb } = await import('@/db/currentDatabase')
    const { startMessaging, catchUp, stopMessaging } = await import('./setup')
    const connection = await import('./connection/connection')
    const { database } = await import('@/db/currentDatabase')
    const { useRoot } = await import('@/store/root')
    const { useUser } = await import('@/store/user')
    const { assembleMessage } = await import('@/data/messages/messageRow')
    const { insertMessage } = await import('@/data/messages/messages')
    const { getMsg } = await import('@/data/messages/history')
    const { GetCurrentReply } = await import('@/data/chats/conversations')
    const { syncStoresWithDatabase } = await import('@/data/syncStores')
    const { postMessage } = await import('@/features/chats/postMessage')
    const { updateUnReads } = await import('@/data/messages/readReceipts')
    const { onAppEvent, emitAppEvent } = await import('@/frame/appEvents')
    const { overlays, dialogs } = await import('@/frame/overlays')
    const { waitUntilIdle } = await import('./queues')
    const { fetchAndStoreInitialData } = await import('@/session/syncAccount')
    await initDb(this.user.id, this.openFile((await import('@/db/connection')).createDatabaseFromDriver))
    syncStoresWithDatabase()
    // `waitFor` repeats the call when it fails, until its time limit; messaging starts only after
    // a success.
    await vi.waitFor(() => fetchAndStoreInitialData(this.user.id))
    startMessaging()
    catchUp().catch(() => {})
    return {
      db: database(),
      root: useRoot(),
      user: useUser(),
      connection,
      catchUp,
      stopMessaging,
      assembleMessage,
      insertMessage,
      getMsg,
      GetCurrentReply,
      postMessage,
      updateUnReads,
      onAppEvent,
      emitAppEvent,
      overlays,
      dialogs,
      /** Resolves when all received packets are stored. */
      waitUntilIdle,
      /** Kills this run of the app immediately. */
      kill: () => {
        // Nothing is shut down in an orderly way here: work that waits for the database simply
        // never continues.
        connection.closeConnection()
        this.crash()
      },
    }
  }
}

export type App = Awaited<ReturnType<Device['start']>>
