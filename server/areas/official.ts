import type { Call, Routes } from '../kernel'
import type { Official } from '../world/officials'
import type { OfficialMenuRecord, OfficialRecord } from '@/wire/account'
import type { OfficialAnswer } from '@/wire/officialAccount'
import { readJson } from '@/common/json'
import { postToWebhook } from '../messaging/webhook'
import { Refusal } from '../refusal'
import { answerOf } from '../seed/officials'
import { follows, followsOf, officialMenusOf, officials } from '../world/officials'

const MOST_FOUND = 50

function named({ fields }: Call): Readonly<Official> {
  const official = officials.get(fields.number('id'))
  if (!official)
    throw new Refusal('公众号不存在')
  return official
}

const followOf = (uid: number, serverId: number) => followsOf(uid).find(follow => follow.serverId === serverId)

export function official(route: Routes) {
  route.get('/micro/server/:id', ({ fields }): OfficialRecord | undefined => officials.get(fields.number('id')))
  route.get('/micro/server/menu/list/:id', (call): OfficialMenuRecord[] => officialMenusOf(named(call).id))
  route.get('/micro/server/search/:first/:second', ({ fields }): OfficialRecord[] => {
    const name = fields.text('name', '').trim().toLowerCase()
    return name ? officials.all().filter(official => official.name.toLowerCase().includes(name)).slice(0, MOST_FOUND) : []
  })
  route.post('/micro/server/subscribe/:id', (call) => {
    const { id } = named(call)
    if (!followOf(call.actor.id, id))
      follows.add({ uid: call.actor.id, serverId: id })
  })
  route.delete('/micro/server/subscribe/:id', ({ actor, fields }) => {
    const follow = followOf(actor.id, fields.number('id'))
    if (follow)
      follows.remove(follow.id)
  })

  /** The accounts that live on this server answer here. */
  route.post('/micro/answer/:id', (call): OfficialAnswer => answerOf(named(call), call.fields.text('action'), call.fields.text('content')))
  /** Only the account's own address is called, whatever comes with the request. */
  route.post('/webhook/official/:id', async (call): Promise<unknown> => {
    const { fields } = call
    const message = fields.text('action') === 'menu'
      ? { action: 'menu', content: fields.text('content'), uid: call.actor.id }
      : { action: 'text', content: fields.text('content'), format: 0 }
    return readJson(await postToWebhook(named(call).webhook, message))
  })
}
