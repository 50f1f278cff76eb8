import type { MessagePage } from '@/data/messages/history'
import type { MessageWithFile } from '@/data/types'
import type { Pager } from '@/frame/pager'
import { usePager } from '@/frame/pager'
import { waitUntilSessionReady } from '@/session/sessionState'

const PAGE_SIZE = 10

/** Which messages to read: the latest ones before the message `before`, at most `limit` */
export interface PageRange {
  before?: MessageWithFile
  limit: number
}

/** Loads stored messages page by page, newest first. */
export function useMessagePager(read: (portion: PageRange) => Promise<MessagePage>): Pager<MessageWithFile> {
  let last: MessageWithFile | undefined
  const pager = usePager<MessageWithFile>(async ({ pageNum }) => {
    await waitUntilSessionReady()
    const before = pageNum === 1 ? undefined : last
    const { data } = await read({ before, limit: PAGE_SIZE })
    last = data.at(-1) ?? before
    return data
  }, { pageSize: PAGE_SIZE })
  return pager
}
