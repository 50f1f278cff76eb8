import type { Id } from '@/common/ids'
import { ajax } from './client'

/** What a robot hears at its own address when somebody calls it in a group */
export interface RobotMention {
  /** The group message that was just sent */
  messageId: Id
  /** What it says, without the robot's name */
  content: string
}

/**
 * Lets the server bring a mention to the robot. A browser can't post to other hosts by itself;
 * a phone posts to the webhook directly.
 */
export const relayToRobot = (robotId: Id, mention: RobotMention) =>
  ajax({ url: `/webhook/robot/${robotId}`, method: 'POST', data: mention, isJson: true, needToken: true, quiet: true })
