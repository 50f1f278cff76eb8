import type { ApiEnvelope } from '@/wire/envelope'
import type { OfficialAnswer, OfficialWebhookMessage } from '@/wire/officialAccount'
import { ajax } from '@/api/client'
import { readJson } from '@/common/json'
import { isOurServer } from '@/common/ours'
import { siteinfo } from '@/config/siteinfo'
import { hint_text } from '@/frame/overlays'
import { tellWebhook } from '../webhooks/tellWebhook'

const SUCCESS = 200

/** Asks an account at its own address and answers what it says. Only our own server gets the token that names the user. */
export async function sendText(officialId: number, webhook: string, message: OfficialWebhookMessage): Promise<OfficialAnswer | undefined> {
  const address = webhook.startsWith('/') ? siteinfo.baseUrl + webhook : webhook
  if (isOurServer(address))
    return (await ajax<OfficialAnswer>({ url: address, method: 'POST', data: message, isJson: true, needToken: true })).data
  if (!/^https?:\/\//i.test(address))
    return undefined
  const relay = async () => (await ajax({ url: `/webhook/official/${officialId}`, method: 'POST', data: message, isJson: true, needToken: true, quiet: true })).data
  const reply = await tellWebhook(address, message, relay) as Partial<ApiEnvelope<OfficialAnswer>> | undefined
  if (reply?.code === SUCCESS && reply.data && typeof reply.data === 'object')
    return reply.data
  if (typeof reply?.message === 'string' && reply.message)
    hint_text(reply.message)
}

/**
 * What is kept of an answer. A plain one is its text. What a card shows stands in `content` when somebody wrote, and
 * beside it when an entry of the menu was tapped; there `content` may be a line below the title.
 */
export function contentOf(answer: OfficialAnswer): string {
  const { format, content } = answer
  if (!Number(format) && typeof content !== 'object')
    return String(content ?? '')
  return JSON.stringify(readJson(content) ?? answer)
}
