/*
 * Maintains the cached list of ids of those who have blocked the signed-in user. Both handlers let
 * `change` load the list, edit it in place at the sender's position and store it again.
 */
import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { forgetAuthor } from '@/data/moments'
import { getOwned, setOwned } from '@/store/cache'
import { useUser } from '@/store/user'

/** Keeps the list of those who have blocked the user. */
function change({ sender }: SocketPacket, change: (others: number[], place: number) => void): void {
  const { user } = useUser()
  if (!user)
    return
  const others = getOwned('blacklistedList', user.id) ?? []
  change(others, others.findIndex(id => sameId(id, sender)))
  setOwned('blacklistedList', user.id, others)
}

export async function blocked(packet: SocketPacket): Promise<void> {
  change(packet, (others, place) => place < 0 && others.push(Number(packet.sender)))
  await forgetAuthor(packet.sender)
}
/**
 * The position is -1 for an unlisted sender, and `splice(-1, 1)` would remove the last entry.
 */
export const unblocked = (packet: SocketPacket) => change(packet, (others, place) => place >= 0 && others.splice(place, 1))
