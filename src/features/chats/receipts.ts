import type { Id } from '@/common/ids'
import { isRefusal } from '@/api/client'
import { readeds, readedsGroup } from '@/api/message'
import { createRandomId } from '@/common/ids'
import { createChatReference } from '@/data/chats/chatReference'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

type Receipt = { key: string } & ({ uid: number, idList: number[] } | { groupId: number, content: Record<string, number[]> })

declare module '@/store/cache' {
  interface StoredValues {
    /**
     * Read receipts that the server hasn't confirmed yet, stored to be sent again. Without a receipt, a message that
     * disappears once read would stay on the sender's device.
     */
    [receipts: `${Id}_RECEIPTS`]: Receipt[]
  }
}

const MAX_STORED = 200
const INITIAL_RETRY_DELAY_MS = 2000
const MAX_RETRY_DELAY_MS = 300_000

const storageKeyOf = (me: number) => `${me}_RECEIPTS` as const
const updateReceipts = (me: number, work: (receipts: Receipt[]) => Receipt[]) => setItem(storageKeyOf(me), work(getItem(storageKeyOf(me)) ?? []).slice(-MAX_STORED))

async function sendReceipt(me: number, { key, ...receipt }: Receipt): Promise<void> {
  try {
    await ('groupId' in receipt ? readedsGroup(receipt) : readeds(receipt))
  }
  catch (error) {
    if (!isRefusal(error))
      throw error
  }
  updateReceipts(me, receipts => receipts.filter(one => one.key !== key))
}

function createReceipt(peer: Id, action: Id, rows: { messageId: number, extra: number }[]): Receipt | undefined {
  const { type, id } = createChatReference(peer, action)
  if (type === 'chat')
    return { key: createRandomId(), uid: id, idList: rows.map(({ messageId }) => messageId) }
  if (type !== 'group')
    return undefined
  const content: Record<string, number[]> = {}
  for (const { messageId, extra } of rows)
    (content[extra] ??= []).push(messageId)
  return { key: createRandomId(), groupId: id, content }
}

/**
 * Tells the senders that the user has read their messages. Runs in the background; the receipt is stored and sent again
 * until the server has answered.
 */
export function sendReadReceipts(peer: Id, action: Id, rows: { messageId: number, extra: number }[]): void {
  const me = useUser().user?.id
  const receipt = createReceipt(peer, action, rows)
  if (!me || !receipt)
    return
  updateReceipts(me, receipts => [...receipts, receipt])
  sendReceipt(me, receipt).catch(scheduleRetry)
}

let retryTimer: ReturnType<typeof setTimeout> | undefined
let retryDelay = INITIAL_RETRY_DELAY_MS

function scheduleRetry(): void {
  clearTimeout(retryTimer)
  retryTimer = setTimeout(retryReadReceipts, retryDelay)
  retryDelay = Math.min(retryDelay * 2, MAX_RETRY_DELAY_MS)
}

/** Sends the stored read receipts again. If the connection fails, tries again later. */
export async function retryReadReceipts(): Promise<void> {
  clearTimeout(retryTimer)
  const me = useUser().user?.id
  try {
    for (const receipt of me ? getItem(storageKeyOf(me)) ?? [] : []) {
      // After an account change receipts must not be sent in the new user's name.
      if (useUser().user?.id !== me)
        return
      await sendReceipt(me!, receipt)
    }
    retryDelay = INITIAL_RETRY_DELAY_MS
  }
  catch {
    scheduleRetry()
  }
}
