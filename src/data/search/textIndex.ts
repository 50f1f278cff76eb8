import type { Database } from '@/db/database'
import { FORMAT } from '@/wire/formats'
import { ACTION, formatActionsAsSqlList } from '@/wire/packets'
import { createIndexWords, createQueryWords } from './indexWords'

/** SQL condition for searchable messages: texts, but no recalled ones, calls, or likes and comments, which are JSON */
export const IS_SEARCHABLE = `format = ${FORMAT.text} AND type <> 'interaction' AND action NOT IN ${formatActionsAsSqlList('recalled', 'groupRecalled')} AND CAST(action AS INTEGER) < ${ACTION.voiceCall}`

/** SQL expression for the other user or the group in a message's chat; `?` is the user's id. */
export const PEER_OF_MESSAGE = `CASE WHEN type <> 'group' AND sender = ? THEN receiver ELSE sender END`

/**
 * `MessageWords` is the full-text index, `SearchedMessages` has the chat of each indexed message. Triggers exclude
 * deleted and recalled messages from searches: they delete the row in the second table, or clear its `type`.
 */
const TABLES = [
  `CREATE VIRTUAL TABLE IF NOT EXISTS MessageWords USING fts5(words, content='', detail=none, columnsize=0, tokenize='ascii')`,
  'CREATE TABLE IF NOT EXISTS SearchedMessages (id INTEGER PRIMARY KEY, type TEXT, peer INTEGER)',
  `CREATE TRIGGER IF NOT EXISTS searched_deleted AFTER DELETE ON Messages BEGIN
    DELETE FROM SearchedMessages WHERE id = old.id; END`,
  // Clears the `type` of a changed message instead of deleting its row: indexing continues after the highest id in this
  // table, so it could add the message again.
  `CREATE TRIGGER IF NOT EXISTS searched_changed AFTER UPDATE OF content ON Messages WHEN old.content <> new.content BEGIN
    UPDATE SearchedMessages SET type = NULL WHERE id = old.id; END`,
]

const prepared = new WeakMap<Database, Promise<boolean>>()

async function createTables(db: Database): Promise<boolean> {
  try {
    await db.batch(TABLES.map(sql => ({ sql })))
    return true
  }
  catch (error) {
    if (!db.closed)
      console.error('text index', error)
    return false
  }
}

/** Creates the full-text index if needed. Returns false if that fails: searching is slower then, but works. */
function prepareIndex(db: Database): Promise<boolean> {
  if (!prepared.has(db))
    prepared.set(db, createTables(db))
  return prepared.get(db)!
}

/** SQL expression for the id of the last indexed message. As a subquery, it stays right while indexing continues. */
export const LAST_INDEXED = '(SELECT ifnull(max(id), 0) FROM SearchedMessages)'

const BATCH_SIZE = 400

/** Adds the next messages to the full-text index. Returns whether there may be more. */
export async function indexNextBatch(db: Database): Promise<boolean> {
  if (!await prepareIndex(db))
    return false
  return db.transaction(async (tx) => {
    const rows = await tx.all<{ id: number, type: string, peer: number, content: string }>(
      `SELECT id, type, ${PEER_OF_MESSAGE} AS peer, content FROM Messages NOT INDEXED WHERE id > ${LAST_INDEXED} AND ${IS_SEARCHABLE} ORDER BY id LIMIT ?`,
      [db.userId, BATCH_SIZE],
    )
    await tx.batch([
      { sql: 'INSERT INTO MessageWords (rowid, words) VALUES (?, ?)', rows: rows.map(({ id, content }) => [id, createIndexWords(content)]) },
      { sql: 'INSERT INTO SearchedMessages (id, type, peer) VALUES (?, ?, ?)', rows: rows.map(({ id, type, peer }) => [id, type, peer]) },
    ])
    return rows.length === BATCH_SIZE
  })
}

/** Creates the search term for the full-text index from a keyword. Returns undefined if there is no index. */
export async function createFullTextQuery(keyword: string, db: Database): Promise<string | undefined> {
  return await prepareIndex(db) ? createQueryWords(keyword) : undefined
}
