import type { ApiEnvelope } from '@/wire/envelope'
import type { OfficialWebhookMessage, OfficialWebhookReply } from '@/wire/officialAccount'
import { ajax } from '@/api/client'
import { readJson } from '@/common/json'
import { isOurServer } from '@/common/trustedUrls'
import { siteinfo } from '@/config/siteinfo'
import { hint_text } from '@/frame/overlays'
import { sendToWebhook } from '../webhooks/sendToWebhook'

const SUCCESS = 200

/**
 * Sends a message to an official account's own web address and returns its reply. Only this app's server receives the
 * user's token.
 */
export async function sendText(officialId: number, webhook: string, message: OfficialWebhookMessage): Promise<OfficialWebhookReply | undefined> {
  const address = webhook.startsWith('/') ? siteinfo.baseUrl + webhook : webhook
  if (isOurServer(address))
    return (await ajax<OfficialWebhookReply>({ url: address, method: 'POST', data: message, isJson: true, needToken: true })).data
  if (!/^https?:\/\//i.test(address))
    return undefined
  const relay = async () => (await ajax({ url: `/webhook/official/${officialId}`, method: 'POST', data: message, isJson: true, needToken: true, quiet: true })).data
  const reply = await sendToWebhook(address, message, relay) as Partial<ApiEnvelope<OfficialWebhookReply>> | undefined
  if (reply?.code === SUCCESS && reply.data && typeof reply.data === 'object')
    return reply.data
  if (typeof reply?.message === 'string' && reply.message)
    hint_text(reply.message)
}

/**
 * Returns the content to store for a reply. Plain replies contain a text. Cards have their fields in `content` when
 * answering a message, and beside `content` when answering a menu item.
 */
export function serializeOfficialReply(answer: OfficialWebhookReply): string {
  const { format, content } = answer
  if (!Number(format) && typeof content !== 'object')
    return String(content ?? '')
  return JSON.stringify(readJson(content) ?? answer)
}
