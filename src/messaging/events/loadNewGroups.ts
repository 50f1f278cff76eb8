import type { SocketPacket } from '@/wire/packet'
import { getOwnGroup } from '@/api/group'
import { createQueue } from '@/common/flow/createQueue'
import { findUnknownGroups, updateGroupFromServer } from '@/data/people/groups'
import { endGroupChat } from '@/data/people/leaveGroup'
import { packetKindOf } from '@/wire/packets'
import { eventQueue, hasSessionEnded, withTimeout } from '../queues'
import { loadRemainingMembers } from './members'

/** Loads groups that the user has created or joined on another device. */

type GroupResponse = Awaited<ReturnType<typeof getOwnGroup>>

/** Saves the group, or deletes it if the user isn't a member. Returns whether the user is one. */
async function saveGroup(group: number, { data }: GroupResponse): Promise<boolean> {
  if (!data) {
    await endGroupChat(group)
    return false
  }
  // A group that the user rejoins may have changed.
  await updateGroupFromServer(data)
  loadRemainingMembers(data).catch(error => console.debug('members', error))
  return true
}

/** Loads a group within the event queue. Returns whether the user is a member. */
export const loadGroup = async (group: number): Promise<boolean> => saveGroup(group, await withTimeout(getOwnGroup(group, true)))

const enqueue = createQueue()

/** Loads unknown groups in the background, so that their messages can be shown first. */
export async function loadUnknownGroups(messages: SocketPacket[]): Promise<void> {
  const groups = [...new Set(messages.filter(message => packetKindOf(message)?.chat === 'group').map(({ sender }) => Number(sender)))]
  if (!groups.length)
    return
  for (const group of await findUnknownGroups(groups)) {
    enqueue(async () => {
      if (hasSessionEnded() || !(await findUnknownGroups([group])).length)
        return
      const answer = await withTimeout(getOwnGroup(group, true))
      // A group event may have saved newer data meanwhile.
      await eventQueue(async () => !hasSessionEnded() && (await findUnknownGroups([group])).length && saveGroup(group, answer))
    }).catch(error => console.debug('group', group, error))
  }
}
