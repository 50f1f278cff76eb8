import type { Database } from '@/db/engine'
import { FORMAT } from '@/wire/formats'
import { ACTION, inSql } from '@/wire/packets'
import { wordsFor, wordsOf } from './words'

/** What a search looks through: texts, as long as nobody took them back. Of likes and comments the server writes records, not texts. */
export const SEARCHED = `format = ${FORMAT.text} AND type <> 'interaction' AND action NOT IN ${inSql('recalled', 'groupRecalled')} AND CAST(action AS INTEGER) < ${ACTION.voiceCall}`

/** The peer of the chat that a message belongs to; the user's id is to be bound. */
export const PEER = `CASE WHEN type <> 'group' AND sender = ? THEN receiver ELSE sender END`

/**
 * `MessageWords` knows which messages hold a word, `SearchedMessages` which chat they are of. A message that is deleted
 * or taken back leaves the second one by itself, and with it every search.
 */
const TABLES = [
  `CREATE VIRTUAL TABLE IF NOT EXISTS MessageWords USING fts5(words, content='', detail=none, columnsize=0, tokenize='ascii')`,
  'CREATE TABLE IF NOT EXISTS SearchedMessages (id INTEGER PRIMARY KEY, type TEXT, peer INTEGER)',
  `CREATE TRIGGER IF NOT EXISTS searched_deleted AFTER DELETE ON Messages BEGIN
    DELETE FROM SearchedMessages WHERE id = old.id; END`,
  // The row stays, for its words do: the message isn't taken in a second time.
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

/** Whether this device can keep the index. Without it every text is looked at, which takes longer and finds the same. */
function hasIndex(db: Database): Promise<boolean> {
  if (!prepared.has(db))
    prepared.set(db, createTables(db))
  return prepared.get(db)!
}

/** Messages up to this one are in the index. A question that says so itself counts none twice while more are taken in. */
export const LAST_INDEXED = '(SELECT ifnull(max(id), 0) FROM SearchedMessages)'

const PORTION = 400

/** Takes the next messages in. Answers whether there may be more. */
export async function indexPortion(db: Database): Promise<boolean> {
  if (!await hasIndex(db))
    return false
  return db.transaction(async (tx) => {
    const rows = await tx.all<{ id: number, type: string, peer: number, content: string }>(
      `SELECT id, type, ${PEER} AS peer, content FROM Messages NOT INDEXED WHERE id > ${LAST_INDEXED} AND ${SEARCHED} ORDER BY id LIMIT ?`,
      [db.userId, PORTION],
    )
    await tx.batch([
      { sql: 'INSERT INTO MessageWords (rowid, words) VALUES (?, ?)', rows: rows.map(({ id, content }) => [id, wordsOf(content)]) },
      { sql: 'INSERT INTO SearchedMessages (id, type, peer) VALUES (?, ?, ?)', rows: rows.map(({ id, type, peer }) => [id, type, peer]) },
    ])
    return rows.length === PORTION
  })
}

/** What the index is asked for; nothing where there is none, and every text has to be looked at */
export async function askIndex(keyword: string, db: Database): Promise<string | undefined> {
  return await hasIndex(db) ? wordsFor(keyword) : undefined
}
