import type { Routes } from '../kernel'
import { ensureMember } from '../messaging/posting'
import { postToWebhook } from '../messaging/webhook'
import { Refusal } from '../refusal'
import { robots } from '../world/groups'

export function webhookRoutes(route: Routes) {
  /** Calls only the stored webhook, never an address from the request. */
  route.post('/webhook/robot/:id', async ({ actor, fields }): Promise<void> => {
    const robot = robots.get(fields.number('id'))
    if (!robot?.state)
      throw new Refusal('机器人不存在或已停用')
    ensureMember(actor.id, robot.groupId)
    await postToWebhook(robot.webhook, { uuid: robot.uuid, messageId: fields.number('messageId'), content: fields.text('content') })
  })
}
