import type { OfflineMessages } from '@/wire/message'
import { ApiError, isRefusal } from '@/api/client'
import { getOffline } from '@/api/message'
import { clearaction } from '@/data/messages/messages'
import { fallBehind, hasCaughtUp } from '../handling/unfinished'
import { answerTo, endOfSignIn, hasEnded } from '../lane'
import { firstConnection } from '../line/connection'
import { filterMessage, PORTION } from './backlog'

/** So long a start waits for the channel. */
const LONGEST_WAIT_MS = 2000
const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 60_000

const fetchPiece = async (after?: number): Promise<OfflineMessages | undefined> =>
  (await getOffline({ after, most: PORTION }, endOfSignIn())).data

/** Answers the place up to which all is here, if the server names places. */
async function fetchBacklog(after?: number): Promise<number | undefined> {
  let coming: ReturnType<typeof fetchPiece> | undefined = fetchPiece(after)
  while (coming) {
    const piece: OfflineMessages | undefined = await coming
    after = piece?.until || after
    // The next one travels while this one is stored.
    coming = piece?.more ? fetchPiece(after) : undefined
    coming?.catch(() => {})
    await filterMessage(piece ?? {})
  }
  return after
}

let running: Promise<void> | undefined
/** The line came back while a backlog was on its way: what had arrived just before may be missing in it. */
let isStale = false
let pause = FIRST_PAUSE_MS
let nextTry: ReturnType<typeof setTimeout> | undefined

async function run(): Promise<void> {
  // From then on nothing new is missed: one backlog is enough.
  await answerTo(firstConnection(), LONGEST_WAIT_MS).catch(() => {})
  let after: number | undefined
  do {
    isStale = false
    after = await fetchBacklog(after)
  } while (isStale && !hasEnded())
  pause = FIRST_PAUSE_MS
  if (hasEnded())
    return
  hasCaughtUp()
  // Nothing is awaited from here on: a line that came back meanwhile would count on this run.
  clearaction().catch(error => console.debug('old notices', error))
}

/** Fetches what arrived while the app was away. Who asks while that is under way waits for the same run. */
export function catchUp(): Promise<void> {
  clearTimeout(nextTry)
  running ??= run().catch((error) => {
    if (!(error instanceof ApiError) && !hasEnded())
      console.error('backlog', error)
    // Whoever says no has nothing that could be waited for.
    if (isRefusal(error))
      hasCaughtUp()
    else
      catchUpLater()
    throw error
  }).finally(() => running = undefined)
  return running
}

function catchUpLater(): void {
  clearTimeout(nextTry)
  nextTry = setTimeout(() => hasEnded() || catchUp().catch(error => console.debug('catch up', error)), pause)
  pause = Math.min(pause * 2, LONGEST_PAUSE_MS)
}

/** The server still has something that came over the channel: events that come now are later ones. */
export function fetchAgain(): void {
  fallBehind()
  isStale = true
  catchUpLater()
}

/** The line stands, for the first time or again: what came before that is only in the backlog. */
export function catchUpAnew(): void {
  fallBehind()
  isStale = true
  catchUp().catch(error => console.debug('catch up', error))
}
