import type { Routes } from '../kernel'
import { ensureGroupMember } from '../messaging/posting'
import { fetchWebhookResponse } from '../messaging/webhook'
import { Refusal } from '../refusal'
import { robots } from '../world/groups'

export function robotMentionForwardingRoutes(route: Routes) {
  /**
   * Sends a group member's message to the webhook of a robot in the group. The address is the stored one, never one
   * from the request.
   */
  route.post('/webhook/robot/:id', async ({ actor, fields }): Promise<void> => {
    const robot = robots.get(fields.number('id'))
    if (!robot?.state)
      throw new Refusal('机器人不存在或已停用')
    ensureGroupMember(actor.id, robot.groupId)
    await fetchWebhookResponse(robot.webhook, { uuid: robot.uuid, messageId: fields.number('messageId'), content: fields.text('content') })
  })
}
