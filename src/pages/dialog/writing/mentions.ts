import type { Ref } from 'vue'
import type { ChatHeader } from '../window/header'
import type { GroupRobotRow, MessageWithFile } from '@/data/types'
import type { GroupMember } from '@/wire/group'
import { findRobot } from '@/data/people/groups'
import { askPage } from '@/frame/navigation'
import { ACTION } from '@/wire/packets'

/** The field that the names are put into */
interface Writing {
  mention: (names: string[]) => void
  write: (text: string) => void
  goOnWriting: () => void
}

export function useMentions({ peer, isGroup }: Pick<ChatHeader, 'peer' | 'isGroup'>, field: Readonly<Ref<Writing | null>>, robot: Ref<GroupRobotRow | undefined>) {
  /** "@" was typed. */
  async function choose() {
    if (!isGroup)
      return
    const members = await askPage<GroupMember[]>('/pages/dialog/atUser', { id: peer })
    if (members)
      field.value?.mention(members.map(({ name }) => name))
    else
      field.value?.goOnWriting()
  }

  /** The author of a message; a robot takes the whole text. */
  async function mention(row: MessageWithFile) {
    if (row.action !== ACTION.robotMessage)
      return field.value?.mention([row.name])
    const spoken = await findRobot(row.extra, peer)
    if (!spoken)
      return
    field.value?.write('')
    field.value?.mention([spoken.name])
    robot.value = spoken
  }

  /** A robot whose name is gone from the text isn't spoken to. */
  function check(text: string) {
    if (robot.value && !text.includes(robot.value.name))
      robot.value = undefined
  }

  return { choose, mention, check }
}
