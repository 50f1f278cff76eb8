import type { MessagePage } from '@/data/messages/history'
import type { MessageWithFile } from '@/data/types'
import type { Pager } from '@/frame/pager'
import { usePager } from '@/frame/pager'
import { whenReady } from '@/session/state'

const PAGE = 10

/** Where a page of messages goes on: after the last row, by its time and then its id */
export interface Portion {
  before?: MessageWithFile
  limit: number
}

/** Stored messages, newest first, ten at a time */
export function useMessagePager(read: (portion: Portion) => Promise<MessagePage>): Pager<MessageWithFile> {
  let last: MessageWithFile | undefined
  const pager = usePager<MessageWithFile>(async ({ pageNum }) => {
    await whenReady()
    const before = pageNum === 1 ? undefined : last
    const { data } = await read({ before, limit: PAGE })
    last = data.at(-1) ?? before
    return data
  }, { pageSize: PAGE })
  return pager
}
