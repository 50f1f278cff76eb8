import type { Ref } from 'vue'
import type { ChatPeerAndRights } from '../window/chatPeerAndRights'
import type { GroupRobotRow, MessageWithFile } from '@/data/types'
import type { GroupMember } from '@/wire/group'
import { findRobot } from '@/data/people/groups'
import { openPageForResult } from '@/frame/navigation'
import { ACTION } from '@/wire/packets'

/** The text field of the chat, into which mentions are inserted */
interface MentionField {
  mention: (names: string[]) => void
  write: (text: string) => void
  focusField: () => void
}

export function useMentions({ peer, isGroup }: Pick<ChatPeerAndRights, 'peer' | 'isGroup'>, field: Readonly<Ref<MentionField | null>>, robot: Ref<GroupRobotRow | undefined>) {
  /** Lets the user select group members after typing "@", and inserts their names. */
  async function chooseMembers() {
    if (!isGroup)
      return
    const members = await openPageForResult<GroupMember[]>('/pages/dialog/atUser', { id: peer })
    if (members)
      field.value?.mention(members.map(({ name }) => name))
    else
      field.value?.focusField()
  }

  /**
   * Mentions the author of a message in the text field. If the author is a group robot, clears the text first and
   * addresses the next message to the robot.
   */
  async function mention(row: MessageWithFile) {
    if (row.action !== ACTION.robotMessage)
      return field.value?.mention([row.name])
    const mentionedRobot = await findRobot(row.extra, peer)
    if (!mentionedRobot)
      return
    field.value?.write('')
    field.value?.mention([mentionedRobot.name])
    robot.value = mentionedRobot
  }

  /**
   * After the text has changed: if it no longer contains the robot's name, the message isn't addressed to the robot.
   */
  function checkRobot(text: string) {
    if (robot.value && !text.includes(robot.value.name))
      robot.value = undefined
  }

  return { chooseMembers, mention, checkRobot }
}
