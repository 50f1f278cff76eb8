import type { TestServer } from '../../server/testing'
import type { openDatabase as OpenDriver } from '@/db/connection'
import type { Driver, OpenDatabase } from '@/db/engine'
import type { CurrentUser } from '@/wire/user'
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { vi } from 'vitest'
import { WebSocket } from 'ws'
import { openSqlite } from '@/db/drivers/sqlite'
import { startTestServer } from '../../server/testing'

/** A local server that the apps of a test find */
export async function startServerForApps(Socket: typeof WebSocket = WebSocket): Promise<TestServer> {
  const server = await startTestServer()
  vi.stubEnv('VITE_BASE_URL', server.origin())
  vi.stubEnv('VITE_IM_HOST', `${server.origin().replace('http', 'ws')}/im`)
  vi.stubGlobal('WebSocket', Socket)
  return server
}

const engine = sqlite3InitModule()

/** The phone or the browser of a user: what it keeps outlives every run of the app. */
export class Device {
  private readonly kept = new Map<string, string>()
  private crash = () => {}

  constructor(readonly user: CurrentUser, token: string) {
    this.kept.set('accessToken', JSON.stringify(token))
    this.kept.set('user', JSON.stringify(user))
  }

  read(key: string): unknown {
    return this.kept.has(key) ? JSON.parse(this.kept.get(key)!) : undefined
  }

  private readonly storage = () => ({
    getStorage: (key: string) => this.read(key),
    setStorage: (key: string, value: unknown) => this.kept.set(key, JSON.stringify(value)),
    removeStorage: (key: string) => this.kept.delete(key),
    storedKeys: () => [...this.kept.keys()],
  })

  /** The database as a run of the app sees it. When that run is killed, nothing that it asks is answered any more. */
  private readonly openFile = (openDatabase: typeof OpenDriver): OpenDatabase => async (userId) => {
    const sqlite3 = await engine
    const file = openSqlite(sqlite3, new sqlite3.oo1.DB(`/xxx_${userId}.db`, 'c'))
    let killed = false
    const unlessKilled = <T>(work: () => T) => killed ? new Promise<T>(() => {}) : Promise.resolve().then(() => killed ? new Promise<T>(() => {}) : work())
    const control = (sql: string) => () => unlessKilled(() => file.batch([{ sql }], false))
    this.crash = () => {
      killed = true
      file.close()
    }
    return openDatabase(userId, {
      all: (sql, values) => unlessKilled(() => file.all(sql, values)),
      batch: (statements, alone) => unlessKilled(() => file.batch(statements, alone)),
      begin: control('BEGIN IMMEDIATE'),
      commit: control('COMMIT'),
      rollback: control('ROLLBACK'),
      close: () => unlessKilled(() => file.close()),
    } as Driver)
  }

  /** Loads the app anew and signs the stored user in, as a start of the app does. */
  async start() {
    vi.resetModules()
    vi.doMock('@/platform/storage', this.storage)
    const pinia = await import('pinia')
    pinia.setActivePinia(pinia.createPinia())
    const { initDb } = await import('@/db/session')
    const { connect, catchUp, disconnect } = await import('./join')
    const connection = await import('./line/connection')
    const { database } = await import('@/db/session')
    const { useRoot } = await import('@/store/root')
    const { useUser } = await import('@/store/user')
    const { assembleMessage } = await import('@/data/messages/messageRow')
    const { insertMessage } = await import('@/data/messages/messages')
    const { getMsg } = await import('@/data/messages/history')
    const { GetCurrentReply } = await import('@/data/chats/conversations')
    const { followAccount } = await import('@/data/account')
    const { postMessage } = await import('@/features/chats/posting')
    const { updateUnReads } = await import('@/data/messages/readReceipts')
    const { onNews, raise } = await import('@/frame/news')
    const { overlays, dialogs } = await import('@/frame/overlays')
    const { idle } = await import('./lane')
    const { loadAccountData } = await import('@/session/accountData')
    await initDb(this.user.id, this.openFile((await import('@/db/connection')).openDatabase))
    followAccount()
    await vi.waitFor(() => loadAccountData(this.user.id))
    connect()
    catchUp().catch(() => {})
    return {
      db: database(),
      root: useRoot(),
      user: useUser(),
      connection,
      catchUp,
      disconnect,
      assembleMessage,
      insertMessage,
      getMsg,
      GetCurrentReply,
      postMessage,
      updateUnReads,
      onNews,
      raise,
      overlays,
      dialogs,
      /** Resolves when what has come is stored. */
      idle,
      /** Ends this run at whatever it is doing. */
      kill: () => {
        connection.closeConnection()
        this.crash()
      },
    }
  }
}

export type App = Awaited<ReturnType<Device['start']>>
