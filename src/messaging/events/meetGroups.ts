import type { SocketPacket } from '@/wire/packet'
import { getOwnGroup } from '@/api/group'
import { turns } from '@/common/flow/turns'
import { loseGroup } from '@/data/people/forgetGroup'
import { refreshGroup, unknownAmong } from '@/data/people/groups'
import { kindOf } from '@/wire/packets'
import { answerTo, hasEnded, inOrder } from '../lane'
import { completeMembers } from './members'

/** Groups that this device hears of before it knows them: the user has made or joined them on another one. */

type Answer = Awaited<ReturnType<typeof getOwnGroup>>

/** Answers whether the user is in the group. */
async function keep(group: number, { data }: Answer): Promise<boolean> {
  if (!data) {
    await loseGroup(group)
    return false
  }
  // Who comes back finds the group as it is now.
  await refreshGroup(data)
  completeMembers(data).catch(error => console.debug('members', error))
  return true
}

/** For work of the lane, which waits for the answer. */
export const meetGroup = async (group: number): Promise<boolean> => keep(group, await answerTo(getOwnGroup(group, true)))

const oneByOne = turns()

/** Messages don't wait for what their group is called. */
export async function meetGroupsOf(messages: SocketPacket[]): Promise<void> {
  const groups = [...new Set(messages.filter(message => kindOf(message)?.chat === 'group').map(({ sender }) => Number(sender)))]
  if (!groups.length)
    return
  for (const group of await unknownAmong(groups)) {
    oneByOne(async () => {
      if (hasEnded() || !(await unknownAmong([group])).length)
        return
      const answer = await answerTo(getOwnGroup(group, true))
      // A packet may have brought newer news of it meanwhile.
      await inOrder(async () => !hasEnded() && (await unknownAmong([group])).length && keep(group, answer))
    }).catch(error => console.debug('group', group, error))
  }
}
