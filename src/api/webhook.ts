import type { Id } from '@/common/ids'
import type { RobotMention } from '@/wire/webhook'
import { ajax } from './client'

/**
 * Lets the server bring a mention to the robot. A browser can't post to other hosts by itself;
 * a phone posts to the webhook directly.
 */
export const relayToRobot = (robotId: Id, mention: RobotMention) =>
  ajax({ url: `/webhook/robot/${robotId}`, method: 'POST', data: mention, isJson: true, needToken: true, quiet: true })
