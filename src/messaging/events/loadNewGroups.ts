import type { SocketPacket } from '@/wire/packet'
import { getGroupWithOwnMembership } from '@/api/group'
import { createQueue } from '@/common/flow/createQueue'
import { filterUnjoinedGroupIds, saveFetchedGroup } from '@/data/people/groups'
import { markGroupChatEnded } from '@/data/people/leaveGroup'
import { packetDefinitionOf } from '@/wire/packets'
import { eventQueue, hasSessionEnded, withTimeoutOrSignOut } from '../queues'
import { loadAllGroupMembers } from './members'

/** Loads groups that the user has created or joined on another device. */

type GroupResponse = Awaited<ReturnType<typeof getGroupWithOwnMembership>>

/**
 * Saves a group that was fetched. Without data, the user isn't a member, so its chat is marked as ended. Returns
 * whether the user is a member.
 */
async function saveGroup(group: number, { data }: GroupResponse): Promise<boolean> {
  if (!data) {
    await markGroupChatEnded(group)
    return false
  }
  // Replaces older data, because the group may have changed before the user rejoined.
  await saveFetchedGroup(data)
  loadAllGroupMembers(data).catch(error => console.debug('members', error))
  return true
}

/**
 * Fetches and saves a group, or marks its chat as ended if the user isn't a member. Returns whether the user is a
 * member. Call it only within the event queue, so that it can't overwrite the changes of newer events.
 */
export const fetchGroupOrEndChat = async (group: number): Promise<boolean> => saveGroup(group, await withTimeoutOrSignOut(getGroupWithOwnMembership(group, true)))

const enqueue = createQueue()

/** Loads these messages' unknown groups in the background, so that the messages can be shown first. */
export async function loadUnknownGroups(messages: SocketPacket[]): Promise<void> {
  const groups = [...new Set(messages.filter(message => packetDefinitionOf(message)?.chat === 'group').map(({ sender }) => Number(sender)))]
  if (!groups.length)
    return
  for (const group of await filterUnjoinedGroupIds(groups)) {
    enqueue(async () => {
      if (hasSessionEnded() || !(await filterUnjoinedGroupIds([group])).length)
        return
      const answer = await withTimeoutOrSignOut(getGroupWithOwnMembership(group, true))
      // A group event may have saved newer data meanwhile, so check again within the event queue.
      await eventQueue(async () => !hasSessionEnded() && (await filterUnjoinedGroupIds([group])).length && saveGroup(group, answer))
    }).catch(error => console.debug('group', group, error))
  }
}
