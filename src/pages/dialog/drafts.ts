/*
 * Keeps unsent texts in one cached record per user, keyed by chat; an empty text drops that chat's
 * key, and an unchanged one writes nothing.
 */
import type { Id } from '@/common/ids'
import { getItem, setItem } from '@/store/cache'

declare module '@/store/cache' {
  interface Stored {
    /** What the user has written and not sent, by chat */
    [drafts: `${Id}_DRAFTS`]: Record<string, string>
  }
}

export function readDraft(userId: Id, chat: string): string {
  return getItem(`${userId}_DRAFTS`)?.[chat] ?? ''
}

export function keepDraft(userId: Id, chat: string, text: string): void {
  const { [chat]: before = '', ...others } = getItem(`${userId}_DRAFTS`) ?? {}
  if (text !== before)
    setItem(`${userId}_DRAFTS`, text ? { ...others, [chat]: text } : others)
}
