import type { ApiEnvelope } from '@/wire/envelope'
import type { OfficialWebhookMessage, OfficialWebhookReply } from '@/wire/officialAccount'
import { ajax } from '@/api/client'
import { tryParseJson } from '@/common/json'
import { isOurServer } from '@/common/trustedUrls'
import { siteinfo } from '@/config/siteinfo'
import { hint_text } from '@/frame/overlays'
import { sendToWebhook } from '../webhooks/sendToWebhook'

const SUCCESS = 200

/**
 * Sends a message to the web address of an official account and returns the account's reply. If the address belongs to
 * another server, the user's token isn't sent to it.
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
 * Returns a reply of an official account as it's stored in a message: plain text, or the fields of a card as JSON.
 * Cards have their fields in `content` when answering a message, and beside `content` when answering a menu item.
 */
export function serializeReplyFromOfficial(answer: OfficialWebhookReply): string {
  const { format, content } = answer
  if (!Number(format) && typeof content !== 'object')
    return String(content ?? '')
  return JSON.stringify(tryParseJson(content) ?? answer)
}
