import type { Id } from '@/common/ids'
import { sameId } from '@/common/ids'
import { interactionNotice } from '@/wire/interaction'
import { ajax } from './client'
import { fetchCountedPage } from './dynamics'
import { findInPages } from './findInPages'

/**
 * Fetches the notices about dynamics: likes, new followers, saved posts, and comments received and sent. `type` is one
 * of `INTERACTION`; 0 returns all kinds.
 */
export const interactList = (type: number, currentPage: number) => fetchCountedPage('/messageInteract/interactList', interactionNotice, { type, currentPage })
export const interactDel = (interactId: Id) => ajax({
  url: '/messageInteract/interactDel',
  params: { interactId },
  needToken: true,
  isDone: async () => !await findInPages(page => interactList(0, page), ({ id }) => sameId(id, interactId)),
})
