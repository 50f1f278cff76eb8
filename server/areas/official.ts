/*
 * Serves official accounts: looking them up, searching them, following them, and passing a user's
 * input on for an answer. Handlers that need an existing account resolve it with `getOfficial`,
 * which refuses unknown ids, and then work with the id or webhook of the stored record. Follows
 * are separate records that link a user to an account.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { Official } from '../world/officials'
import type { OfficialMenuRecord, OfficialRecord } from '@/wire/account'
import type { OfficialWebhookReply } from '@/wire/officialAccount'
import { tryParseJson } from '@/common/json'
import { fetchWebhookResponse } from '../messaging/webhook'
import { Refusal } from '../refusal'
import { createOfficialAnswer } from '../seed/officials'
import { follows, followsOf, officialMenusOf, officials } from '../world/officials'

const MAX_RESULTS = 50

function getOfficial({ fields }: SignedInRequest): Readonly<Official> {
  const official = officials.get(fields.number('id'))
  if (!official)
    throw new Refusal('公众号不存在')
  return official
}

const followOf = (uid: number, serverId: number) => followsOf(uid).find(follow => follow.serverId === serverId)

export function officialAccountRoutes(route: Routes) {
  // Unlike the routes that use `getOfficial`, an unknown id isn't refused here: the result is
  // simply undefined.
  route.get('/micro/server/:id', ({ fields }): OfficialRecord | undefined => officials.get(fields.number('id')))
  route.get('/micro/server/menu/list/:id', (request): OfficialMenuRecord[] => officialMenusOf(getOfficial(request).id))
  route.get('/micro/server/search/:first/:second', ({ fields }): OfficialRecord[] => {
    const name = fields.text('name', '').trim().toLowerCase()
    // Every name includes the empty string, so without this check a blank search would return the
    // first 50 accounts instead of none.
    return name ? officials.all().filter(official => official.name.toLowerCase().includes(name)).slice(0, MAX_RESULTS) : []
  })
  route.post('/micro/server/subscribe/:id', (request) => {
    const { id } = getOfficial(request)
    // Subscribing twice keeps a single follow record, so one removal is enough to unsubscribe.
    if (!followOf(request.actor.id, id))
      follows.add({ uid: request.actor.id, serverId: id })
  })
  route.delete('/micro/server/subscribe/:id', ({ actor, fields }) => {
    // Looks for the follow itself, not the account. If there is none, the request still succeeds
    // and changes nothing.
    const follow = followOf(actor.id, fields.number('id'))
    if (follow)
      follows.remove(follow.id)
  })

  /** Returns the reply of a simulated official account to a message or a tapped menu item. */
  route.post('/micro/answer/:id', (request): OfficialWebhookReply => createOfficialAnswer(getOfficial(request), request.fields.text('action'), request.fields.text('content')))
  /**
   * Sends the user's message, or the menu item that was tapped, to the official account's webhook, and returns its
   * reply. The address is the stored one, never one from the request.
   */
  route.post('/webhook/official/:id', async (request): Promise<unknown> => {
    const { fields } = request
    // Only a menu tap tells the webhook the user's id; a text message carries a format instead.
    // Any action other than "menu" is sent as text.
    const message = fields.text('action') === 'menu'
      ? { action: 'menu', content: fields.text('content'), uid: request.actor.id }
      : { action: 'text', content: fields.text('content'), format: 0 }
    return tryParseJson(await fetchWebhookResponse(getOfficial(request).webhook, message))
  })
}
