import type { Call, Routes } from '../kernel'
import type { Favourite } from '@/wire/note'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { favourites, favouritesOf } from '../world/favourites'

const shown = ({ id, format, content, extra, createTime }: Readonly<Favourite>): Favourite => ({ id, format, content, extra, createTime })

function own({ actor, fields }: Call) {
  const favourite = favourites.get(fields.number('id'))
  if (favourite?.uid !== actor.id)
    throw new Refusal('该收藏不存在')
  return favourite
}

export function note(route: Routes) {
  route.once.post('/note/copy', (call) => {
    const { actor, fields } = call
    call.created = favourites.add({
      uid: actor.id,
      format: fields.number('format'),
      content: fields.text('content'),
      extra: fields.text('extra', ''),
      createTime: now(),
    }).id
  }, favourites)
  route.get('/note/list', ({ actor }): Favourite[] => favouritesOf(actor.id).map(shown).reverse())
  route.get('/note/:id', (call): Favourite => shown(own(call)))
  route.delete('/note/:id', (call) => {
    favourites.remove(own(call).id)
  })
}
