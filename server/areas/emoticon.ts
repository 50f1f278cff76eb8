import type { Call, Routes } from '../kernel'
import type { Emoticon } from '../world/emoticons'
import type { EmoticonItemRecord, EmoticonPackage } from '@/wire/account'
import { Refusal } from '../refusal'
import { emoticonItemsOf, emoticons, emoticonSubscriptions, emoticonSubscriptionsOf } from '../world/emoticons'

const PAGE = 50

function asked({ fields }: Call): Readonly<Emoticon> {
  const pack = emoticons.get(fields.number('id'))
  if (!pack)
    throw new Refusal('表情包不存在')
  return pack
}

export function emoticon(route: Routes) {
  route.get('/emoticon/mall/list/:page', ({ fields }): EmoticonPackage[] => {
    const first = fields.number('page') * PAGE
    return emoticons.all().slice(first, first + PAGE)
  })
  route.get('/emoticon/item/list/:id', (call): EmoticonItemRecord[] => emoticonItemsOf(asked(call).id))
  route.get('/emoticon/:id', (call): EmoticonPackage => asked(call))
  route.post('/emoticon/:id', (call) => {
    const { id } = asked(call)
    if (!emoticonSubscriptionsOf(call.actor.id).some(({ emoticonId }) => emoticonId === id))
      emoticonSubscriptions.add({ uid: call.actor.id, emoticonId: id })
  })
}
