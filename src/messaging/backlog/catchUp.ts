import type { OfflineMessages } from '@/wire/message'
import { ApiError, isRefusal } from '@/api/client'
import { getOffline } from '@/api/message'
import { clearaction } from '@/data/messages/messages'
import { waitForConnection } from '../connection/connection'
import { finishCatchingUp, markCatchingUp } from '../handling/unhandled'
import { hasSessionEnded, sessionSignal, withTimeout } from '../queues'
import { BACKLOG_BATCH_SIZE, filterMessage } from './backlog'

/** Longest wait for the message connection before the backlog is fetched */
const CONNECTION_TIMEOUT_MS = 2000
const INITIAL_RETRY_DELAY_MS = 1000
const MAX_RETRY_DELAY_MS = 60_000

const fetchBatch = async (after?: number): Promise<OfflineMessages | undefined> =>
  (await getOffline({ after, most: BACKLOG_BATCH_SIZE }, sessionSignal())).data

/** Returns the id up to which everything has been received, if the server sends one. */
async function fetchBacklog(after?: number): Promise<number | undefined> {
  let nextBatch: ReturnType<typeof fetchBatch> | undefined = fetchBatch(after)
  while (nextBatch) {
    const batch: OfflineMessages | undefined = await nextBatch
    after = batch?.until || after
    // Fetches the next batch while this one is being stored.
    nextBatch = batch?.more ? fetchBatch(after) : undefined
    nextBatch?.catch(() => {})
    await filterMessage(batch ?? {})
  }
  return after
}

let currentRun: Promise<void> | undefined
/** The connection was restored during the run: packets from just before may be missing in the fetched backlog. */
let isStale = false
let retryDelay = INITIAL_RETRY_DELAY_MS
let retryTimer: ReturnType<typeof setTimeout> | undefined

async function run(): Promise<void> {
  // Once connected, new packets arrive over the connection, so one backlog is enough.
  await withTimeout(waitForConnection(), CONNECTION_TIMEOUT_MS).catch(() => {})
  let after: number | undefined
  do {
    isStale = false
    after = await fetchBacklog(after)
  } while (isStale && !hasSessionEnded())
  retryDelay = INITIAL_RETRY_DELAY_MS
  if (hasSessionEnded())
    return
  finishCatchingUp()
  // Don't await anything from here on: a reconnect meanwhile would rely on this run, which is already over.
  clearaction().catch(error => console.debug('old notices', error))
}

/** Fetches what arrived while the app was away. Concurrent calls share one run. */
export function catchUp(): Promise<void> {
  clearTimeout(retryTimer)
  currentRun ??= run().catch((error) => {
    if (!(error instanceof ApiError) && !hasSessionEnded())
      console.error('backlog', error)
    // Retrying doesn't help when the server has refused.
    if (isRefusal(error))
      finishCatchingUp()
    else
      scheduleCatchUp()
    throw error
  }).finally(() => currentRun = undefined)
  return currentRun
}

function scheduleCatchUp(): void {
  clearTimeout(retryTimer)
  retryTimer = setTimeout(() => hasSessionEnded() || catchUp().catch(error => console.debug('catch up', error)), retryDelay)
  retryDelay = Math.min(retryDelay * 2, MAX_RETRY_DELAY_MS)
}

/** Fetches the backlog again because a packet from the connection couldn't be handled. Events that arrive now wait until then. */
export function refetchBacklog(): void {
  markCatchingUp()
  isStale = true
  scheduleCatchUp()
}

/** Fetches the backlog after connecting or reconnecting. */
export function catchUpAfterConnecting(): void {
  markCatchingUp()
  isStale = true
  catchUp().catch(error => console.debug('catch up', error))
}
