import type { Id } from '@/common/ids'
import type { RobotMention } from '@/wire/webhook'
import { ajax } from './client'

/**
 * Has the server forward an @-mention to a group robot's webhook. Phones post to the webhook directly; browsers can't
 * because of CORS.
 */
export const forwardMentionToRobot = (robotId: Id, mention: RobotMention) =>
  ajax({ url: `/webhook/robot/${robotId}`, method: 'POST', data: mention, isJson: true, needToken: true, quiet: true })
