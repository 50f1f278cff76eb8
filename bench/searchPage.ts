import { createPinia, setActivePinia } from 'pinia'
import { countMatchesPerChat, searchInChat } from '../src/data/search/searchMessages'
import { indexNextBatch } from '../src/data/search/textIndex'
import { syncStoresWithDatabase } from '../src/data/syncStores'
import { database, initDb } from '../src/db/currentDatabase'
import { MessageTable } from '../src/db/messageTables'
import { clear, insert } from '../src/db/queries'
import { useUser } from '../src/store/user'
import { FIRST_SENDER_ID, USER_ID } from './packets'

/** Runs in the page that `search.bench.ts` opens. */

const CHATS = 300
/** Half of all messages belong to one chat. */
const chatOf = (id: number) => id % 2 ? FIRST_SENDER_ID : FIRST_SENDER_ID + id % CHATS
const BATCH_SIZE = 10_000
/** Chinese characters from common to rare, used about as often as in real chats */
const LETTERS = '的一是了我不人在他有这个上们来到时大地为子中你说生国年着就那和要她出也得里后自以会家可下而过天去能对小多然于心学么之都好看起发当没成只如事把还用第样道想作种开美总从无情己面最女但现前些所同日手又行意动方期它头经长儿回位分爱老因很给名法间知世什两次使身者被高已亲其进此话常与活正感见明问力理点文几定本公特做外孩相西果走将月十实向声车全信重三机工物气每并别真打太新比才便夫再书部水像眼等体却加电主界门利海受听表德少代员许先口由死安写性马光白或住难望教命花结乐色更拉东神记处让母父应直字场平报友关放至张认接告入笑内英军候民岁往何度山觉路带万男边风解叫任金快原吃妈变通师立象数四失满战远格士音轻目条呢'
const RARE_WORD = '萤火虫'
const RARE_MESSAGES = 10

/** A fixed seed, so that every run creates the same texts */
let seed = 1
function random(): number {
  seed = seed * 48271 % 2147483647
  return seed / 2147483647
}

function createText(): string {
  const length = 3 + Math.floor(random() ** 2 * 50)
  return Array.from({ length }, () => LETTERS[Math.floor(LETTERS.length * random() ** 1.5)]).join('')
}

export async function fillMessages(count: number): Promise<void> {
  setActivePinia(createPinia())
  useUser().user = { id: USER_ID, name: '李雷', telephone: '' }
  await initDb(USER_ID)
  syncStoresWithDatabase()
  await clear(MessageTable)
  const every = Math.floor(count / RARE_MESSAGES)
  for (let start = 0; start < count; start += BATCH_SIZE) {
    await insert(MessageTable, Array.from({ length: Math.min(BATCH_SIZE, count - start) }, (_, index) => {
      const id = start + index + 1
      return { messageId: id, type: 'chat', action: '0', sender: chatOf(id), receiver: USER_ID, format: 0, unread: 0, timestamp: id, content: createText() + (id % every ? '' : RARE_WORD) }
    }))
  }
  while (await indexNextBatch(database()));
}

const PLAIN_SEARCH = `SELECT sender, count(*) AS count FROM Messages WHERE format = 0 AND content LIKE ? GROUP BY sender`

async function measureTime(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** Returns the milliseconds for scanning all texts and for the app's search. */
export async function compareSearchWithFullScan(keyword: string): Promise<[plain: number, found: number]> {
  return [await measureTime(() => database().all(PLAIN_SEARCH, [`%${keyword}%`])), await measureTime(() => countMatchesPerChat(keyword))]
}

/** Returns the milliseconds for scanning all texts and for the app's search within the largest chat. */
export async function compareChatSearchWithFullScan(keyword: string): Promise<[plain: number, found: number]> {
  return [await measureTime(() => database().all(PLAIN_SEARCH, [`%${keyword}%`])), await measureTime(() => searchInChat(FIRST_SENDER_ID, 0, keyword, { limit: 10 }))]
}
