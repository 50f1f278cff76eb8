import type { Id } from '@/common/ids'
import { sameId } from '@/common/ids'
import { interactionNotice } from '@/wire/interaction'
import { ajax } from './client'
import { listed } from './dynamics'
import { findListed } from './findListed'

/** `type` 0 asks for all. */
export const interactList = (type: number, currentPage: number) => listed('/messageInteract/interactList', interactionNotice, { type, currentPage })
export const interactDel = (interactId: Id) => ajax({
  url: '/messageInteract/interactDel',
  params: { interactId },
  needToken: true,
  isDone: async () => !await findListed(page => interactList(0, page), ({ id }) => sameId(id, interactId)),
})
