import type { Ref } from 'vue'
import type { ChatHeader } from '../window/header'
import type { GroupRobotRow, MessageWithFile } from '@/data/types'
import type { GroupMember } from '@/wire/group'
import { findRobot } from '@/data/people/groups'
import { openPageForResult } from '@/frame/navigation'
import { ACTION } from '@/wire/packets'

/** The text field that mentions are inserted into */
interface MentionField {
  mention: (names: string[]) => void
  write: (text: string) => void
  focusField: () => void
}

export function useMentions({ peer, isGroup }: Pick<ChatHeader, 'peer' | 'isGroup'>, field: Readonly<Ref<MentionField | null>>, robot: Ref<GroupRobotRow | undefined>) {
  /** Called when the user types "@" */
  async function chooseMembers() {
    if (!isGroup)
      return
    const members = await openPageForResult<GroupMember[]>('/pages/dialog/atUser', { id: peer })
    if (members)
      field.value?.mention(members.map(({ name }) => name))
    else
      field.value?.focusField()
  }

  /** Mentions the author of a message. A robot becomes the recipient of the whole text. */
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

  /** Deselects the robot when its name is removed from the text. */
  function checkRobot(text: string) {
    if (robot.value && !text.includes(robot.value.name))
      robot.value = undefined
  }

  return { chooseMembers, mention, checkRobot }
}
