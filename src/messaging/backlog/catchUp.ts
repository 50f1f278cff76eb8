import type { OfflineMessages } from '@/wire/message'
import { ApiError, isRefusal, isRefusedWith, TOKEN_EXPIRED } from '@/api/client'
import { getOffline } from '@/api/message'
import { clearaction } from '@/data/messages/messages'
import { waitForFirstConnection } from '../connection/connection'
import { delayEventPackets, handleDelayedEventPackets } from '../handling/unhandled'
import { getSessionSignal, hasSessionEnded, withTimeoutOrSignOut } from '../queues'
import { BACKLOG_BATCH_SIZE, filterMessage } from './backlog'

/** Longest wait for the message connection before the backlog is fetched */
const CONNECTION_TIMEOUT_MS = 2000
const INITIAL_RETRY_DELAY_MS = 1000
const MAX_RETRY_DELAY_MS = 60_000

const fetchBatch = async (after?: number): Promise<OfflineMessages | undefined> =>
  (await getOffline({ after, most: BACKLOG_BATCH_SIZE }, getSessionSignal())).data

/**
 * Fetches and handles the backlog after the id `after`, in batches. Returns the id up to which everything has been
 * received, if the server sends one.
 */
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
/** Whether to fetch the backlog again, because the app has connected since, or couldn't save or confirm a packet */
let mustFetchAgain = false
let retryDelay = INITIAL_RETRY_DELAY_MS
let retryTimer: ReturnType<typeof setTimeout> | undefined

/** A refusal may be a passing fault of the server, so the backlog is requested this often before the app gives up. */
const MAX_REFUSED_ATTEMPTS = 5
let refusedAttempts = 0

async function runCatchUp(): Promise<void> {
  // Connect first: later packets arrive over the connection, so the backlog needs to be fetched only once.
  await withTimeoutOrSignOut(waitForFirstConnection(), CONNECTION_TIMEOUT_MS).catch(() => {})
  let after: number | undefined
  do {
    mustFetchAgain = false
    after = await fetchBacklog(after)
  } while (mustFetchAgain && !hasSessionEnded())
  retryDelay = INITIAL_RETRY_DELAY_MS
  refusedAttempts = 0
  if (hasSessionEnded())
    return
  handleDelayedEventPackets()
  // Don't await anything from here on: a reconnection meanwhile would share this run, which fetches nothing more.
  clearaction().catch(error => console.debug('old notices', error))
}

/** Fetches and handles what arrived while the app was away. Concurrent calls share one run; failures are retried. */
export function catchUp(): Promise<void> {
  clearTimeout(retryTimer)
  currentRun ??= runCatchUp().catch((error) => {
    if (!(error instanceof ApiError) && !hasSessionEnded())
      console.error('backlog', error)
    if (isRefusal(error))
      refusedAttempts++
    if (refusedAttempts >= MAX_REFUSED_ATTEMPTS || isRefusedWith(error, TOKEN_EXPIRED)) {
      refusedAttempts = 0
      handleDelayedEventPackets()
    }
    else {
      scheduleCatchUp()
    }
    throw error
  }).finally(() => currentRun = undefined)
  return currentRun
}

function scheduleCatchUp(): void {
  clearTimeout(retryTimer)
  retryTimer = setTimeout(() => hasSessionEnded() || catchUp().catch(error => console.debug('catch up', error)), retryDelay)
  retryDelay = Math.min(retryDelay * 2, MAX_RETRY_DELAY_MS)
}

/**
 * Fetches the backlog again after a delay, because a packet from the connection couldn't be saved or confirmed. Events
 * that arrive now wait until then.
 */
export function catchUpAfterPacketFailure(): void {
  delayEventPackets()
  mustFetchAgain = true
  scheduleCatchUp()
}

/** Fetches and handles the backlog after connecting or reconnecting. Events that arrive meanwhile wait. */
export function catchUpAfterConnecting(): void {
  delayEventPackets()
  mustFetchAgain = true
  catchUp().catch(error => console.debug('catch up', error))
}
