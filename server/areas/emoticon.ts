/*
 * Serves the emoticon shop's pages, its packs and their pictures, and records which user has added
 * which pack. Routes that take an id share one lookup, which throws for an unknown pack before
 * anything is read or stored for it.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { Emoticon } from '../world/emoticons'
import type { EmoticonItemRecord, EmoticonPackage } from '@/wire/account'
import { Refusal } from '../refusal'
import { emoticonItemsOf, emoticons, emoticonSubscriptions, emoticonSubscriptionsOf } from '../world/emoticons'

const PAGE_SIZE = 50

function getRequestedPack({ fields }: SignedInRequest): Readonly<Emoticon> {
  const pack = emoticons.get(fields.number('id'))
  if (!pack)
    throw new Refusal('表情包不存在')
  return pack
}

export function emoticonPackRoutes(route: Routes) {
  route.get('/emoticon/mall/list/:page', ({ fields }): EmoticonPackage[] => {
    // Pages count from 0: page 0 covers items 0 to 49, page 1 items 50 to 99.
    const first = fields.number('page') * PAGE_SIZE
    return emoticons.all().slice(first, first + PAGE_SIZE)
  })
  route.get('/emoticon/item/list/:id', (request): EmoticonItemRecord[] => emoticonItemsOf(getRequestedPack(request).id))
  route.get('/emoticon/:id', (request): EmoticonPackage => getRequestedPack(request))
  route.post('/emoticon/:id', (request) => {
    const { id } = getRequestedPack(request)
    // Adding a pack again succeeds without storing a second subscription.
    if (!emoticonSubscriptionsOf(request.actor.id).some(({ emoticonId }) => emoticonId === id))
      emoticonSubscriptions.add({ uid: request.actor.id, emoticonId: id })
  })
}
