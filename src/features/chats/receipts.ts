import type { Id } from '@/common/ids'
import { isRefusal } from '@/api/client'
import { readeds, readedsGroup } from '@/api/message'
import { uniqueName } from '@/common/ids'
import { chatKey } from '@/data/chats/chatKind'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

type Receipt = { key: string } & ({ uid: number, idList: number[] } | { groupId: number, content: Record<string, number[]> })

declare module '@/store/cache' {
  interface Stored {
    /** Receipts that the server hasn't taken yet: without them what vanishes once it is read would stay with its author. */
    [receipts: `${Id}_RECEIPTS`]: Receipt[]
  }
}

const MOST_KEPT = 200
const FIRST_PAUSE_MS = 2000
const LONGEST_PAUSE_MS = 300_000

const placeOf = (me: number) => `${me}_RECEIPTS` as const
const change = (me: number, work: (receipts: Receipt[]) => Receipt[]) => setItem(placeOf(me), work(getItem(placeOf(me)) ?? []).slice(-MOST_KEPT))

async function send(me: number, { key, ...receipt }: Receipt): Promise<void> {
  try {
    await ('groupId' in receipt ? readedsGroup(receipt) : readeds(receipt))
  }
  catch (error) {
    if (!isRefusal(error))
      throw error
  }
  change(me, receipts => receipts.filter(one => one.key !== key))
}

function receiptFor(peer: Id, action: Id, rows: { messageId: number, extra: number }[]): Receipt | undefined {
  const { type, id } = chatKey(peer, action)
  if (type === 'chat')
    return { key: uniqueName(), uid: id, idList: rows.map(({ messageId }) => messageId) }
  if (type !== 'group')
    return undefined
  const content: Record<string, number[]> = {}
  for (const { messageId, extra } of rows)
    (content[extra] ??= []).push(messageId)
  return { key: uniqueName(), groupId: id, content }
}

/** Tells authors that the user has read what they wrote; nobody waits for that, but it isn't lost with the line either. */
export function tellAuthors(peer: Id, action: Id, rows: { messageId: number, extra: number }[]): void {
  const me = useUser().user?.id
  const receipt = receiptFor(peer, action, rows)
  if (!me || !receipt)
    return
  change(me, receipts => [...receipts, receipt])
  send(me, receipt).catch(retryLater)
}

let retry: ReturnType<typeof setTimeout> | undefined
let pause = FIRST_PAUSE_MS

function retryLater(): void {
  clearTimeout(retry)
  retry = setTimeout(tellAuthorsAgain, pause)
  pause = Math.min(pause * 2, LONGEST_PAUSE_MS)
}

/** Sends the receipts that got no answer, and retries until the server has answered each of them. */
export async function tellAuthorsAgain(): Promise<void> {
  clearTimeout(retry)
  const me = useUser().user?.id
  try {
    for (const receipt of me ? getItem(placeOf(me)) ?? [] : []) {
      // The next user can't speak for this one.
      if (useUser().user?.id !== me)
        return
      await send(me!, receipt)
    }
    pause = FIRST_PAUSE_MS
  }
  catch {
    retryLater()
  }
}
