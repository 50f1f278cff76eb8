import type { Id } from '@/common/ids'

/** What a group robot's webhook receives when a member mentions the robot */
export interface RobotMention {
  /** The id of the message that mentions the robot */
  messageId: Id
  /** The text of the message, without the robot's name */
  content: string
}
