import { createPinia, setActivePinia } from 'pinia'
import { followAccount } from '../src/data/account'
import { findChatsWith, findInChat } from '../src/data/search/findMessages'
import { indexPortion } from '../src/data/search/textIndex'
import { MessageTable } from '../src/db/messageTables'
import { clear, insert } from '../src/db/records'
import { database, initDb } from '../src/db/session'
import { useUser } from '../src/store/user'
import { FIRST_PEER, ME } from './packets'

/** Runs in the page that `search.bench.ts` opens. */

const CHATS = 300
/** Half of all stands in one chat. */
const chatOf = (id: number) => id % 2 ? FIRST_PEER : FIRST_PEER + id % CHATS
const PORTION = 10_000
/** Common letters first: each is written about as often as in real chats. */
const LETTERS = '的一是了我不人在他有这个上们来到时大地为子中你说生国年着就那和要她出也得里后自以会家可下而过天去能对小多然于心学么之都好看起发当没成只如事把还用第样道想作种开美总从无情己面最女但现前些所同日手又行意动方期它头经长儿回位分爱老因很给名法间知世什两次使身者被高已亲其进此话常与活正感见明问力理点文几定本公特做外孩相西果走将月十实向声车全信重三机工物气每并别真打太新比才便夫再书部水像眼等体却加电主界门利海受听表德少代员许先口由死安写性马光白或住难望教命花结乐色更拉东神记处让母父应直字场平报友关放至张认接告入笑内英军候民岁往何度山觉路带万男边风解叫任金快原吃妈变通师立象数四失满战远格士音轻目条呢'
const RARE = '萤火虫'
const RARE_ONES = 10

/** The same numbers in every run */
let seed = 1
function random(): number {
  seed = seed * 48271 % 2147483647
  return seed / 2147483647
}

function text(): string {
  const length = 3 + Math.floor(random() ** 2 * 50)
  return Array.from({ length }, () => LETTERS[Math.floor(LETTERS.length * random() ** 1.5)]).join('')
}

export async function fill(count: number): Promise<void> {
  setActivePinia(createPinia())
  useUser().user = { id: ME, name: '李雷', telephone: '' }
  await initDb(ME)
  followAccount()
  await clear(MessageTable)
  const every = Math.floor(count / RARE_ONES)
  for (let start = 0; start < count; start += PORTION) {
    await insert(MessageTable, Array.from({ length: Math.min(PORTION, count - start) }, (_, index) => {
      const id = start + index + 1
      return { messageId: id, type: 'chat', action: '0', sender: chatOf(id), receiver: ME, format: 0, unread: 0, timestamp: id, content: text() + (id % every ? '' : RARE) }
    }))
  }
  while (await indexPortion(database()));
}

const PLAIN = `SELECT sender, count(*) AS count FROM Messages WHERE format = 0 AND content LIKE ? GROUP BY sender`

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** Milliseconds for a plain look at every text, and for the search */
export async function search(keyword: string): Promise<[plain: number, found: number]> {
  return [await timed(() => database().all(PLAIN, [`%${keyword}%`])), await timed(() => findChatsWith(keyword))]
}

/** The same inside the largest chat */
export async function searchChat(keyword: string): Promise<[plain: number, found: number]> {
  return [await timed(() => database().all(PLAIN, [`%${keyword}%`])), await timed(() => findInChat(FIRST_PEER, 0, keyword, { limit: 10 }))]
}
