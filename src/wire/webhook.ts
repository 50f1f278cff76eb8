import type { Id } from '@/common/ids'

/** Sent to a group robot's webhook when a member mentions the robot */
export interface RobotMention {
  /** The message that mentions it */
  messageId: Id
  /** The text without the robot's name */
  content: string
}
