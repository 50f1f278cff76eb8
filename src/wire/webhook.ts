import type { Id } from '@/common/ids'

/** A group message that mentions a robot, as it is sent to the robot's webhook */
export interface RobotMention {
  /** The id of the message that mentions the robot */
  messageId: Id
  /** The text of the message, without the robot's name */
  content: string
}
