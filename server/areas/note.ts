/*
 * Lets a signed-in user save favourites, list them, and read or delete one by id. Reading and
 * deleting share one ownership check, while the list starts from the actor's own records. Replies
 * are built field by field, so the owner's `uid` stays out of them.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { Favourite } from '@/wire/note'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { favourites, favouritesOf } from '../world/favourites'

const toFavourite = ({ id, format, content, extra, createTime }: Readonly<Favourite>): Favourite => ({ id, format, content, extra, createTime })

function getOwnFavourite({ actor, fields }: SignedInRequest) {
  const favourite = favourites.get(fields.number('id'))
  // An unknown id gives undefined here, which can't equal the actor's id. So a missing favourite
  // and another user's favourite get the same refusal.
  if (favourite?.uid !== actor.id)
    throw new Refusal('该收藏不存在')
  return favourite
}

export function favouriteRoutes(route: Routes) {
  route.once.post('/note/copy', (request) => {
    const { actor, fields } = request
    request.created = favourites.add({
      uid: actor.id,
      format: fields.number('format'),
      content: fields.text('content'),
      extra: fields.text('extra', ''),
      createTime: now(),
    }).id
  }, favourites)
  // `map` has already made a new array, so `reverse` doesn't reorder the one that `favouritesOf`
  // returned.
  route.get('/note/list', ({ actor }): Favourite[] => favouritesOf(actor.id).map(toFavourite).reverse())
  route.get('/note/:id', (request): Favourite => toFavourite(getOwnFavourite(request)))
  route.delete('/note/:id', (request) => {
    favourites.remove(getOwnFavourite(request).id)
  })
}
