import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { deleteMomentsAfterBlocking } from '@/data/moments'
import { getItemOwnedBy, setItemWithOwner } from '@/store/cache'
import { useUser } from '@/store/user'

/** Updates the cached list of users who have blocked the signed-in user. */
function updateBlockedBy({ sender }: SocketPacket, change: (others: number[], place: number) => void): void {
  const { user } = useUser()
  if (!user)
    return
  const others = getItemOwnedBy('blacklistedList', user.id) ?? []
  change(others, others.findIndex(id => sameId(id, sender)))
  setItemWithOwner('blacklistedList', user.id, others)
}

/** Saves that the sender has blocked the user, and deletes the sender's moments and comments from this device. */
export async function onBlockedByUser(packet: SocketPacket): Promise<void> {
  updateBlockedBy(packet, (others, place) => place < 0 && others.push(Number(packet.sender)))
  await deleteMomentsAfterBlocking(packet.sender)
}
export const onUnblockedByUser = (packet: SocketPacket) => updateBlockedBy(packet, (others, place) => place >= 0 && others.splice(place, 1))
