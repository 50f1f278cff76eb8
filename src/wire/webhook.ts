import type { Id } from '@/common/ids'

/** What a robot hears at its own address when somebody calls it in a group */
export interface RobotMention {
  /** The group message that was just sent */
  messageId: Id
  /** What it says, without the robot's name */
  content: string
}
