/*
 * Routes a server event by its numeric action to the handler whose range contains it, and passes
 * back what that handler returns.
 */
import type { SocketPacket } from '@/wire/packet'
import { blocked, unblocked } from './blockedBy'
import * as friends from './events/friends'
import { handleGroupEvent } from './events/groups'
import * as moments from './events/moments'
import * as officials from './events/officials'
import * as organisation from './events/organisation'

type Handler = (packet: SocketPacket) => Promise<SocketPacket | void> | void

/**
 * Both ends of a range are included, and no ranges overlap, so their order doesn't matter. Action
 * 203 goes to `officials.changed`, while 201 lies in no range and is ignored.
 */
const HANDLERS: [from: number, to: number, handler: Handler][] = [
  [100, 100, friends.read],
  [101, 101, friends.recalled],
  [102, 102, friends.changedPicture],
  [103, 104, friends.renamed],
  [105, 105, friends.asked],
  [106, 106, friends.accepted],
  [107, 107, friends.unfriended],
  [110, 110, blocked],
  [111, 111, unblocked],
  [200, 200, officials.wrote],
  [202, 204, officials.changed],
  [300, 399, handleGroupEvent],
  [400, 406, organisation.changed],
  [500, 598, moments.happened],
]

/** Applies a server event to the local store. Answers the line that it leaves in a chat, if any; who calls stores it. */
export async function handleEvent(packet: SocketPacket): Promise<SocketPacket | void> {
  // An action that isn't a number becomes NaN, which fails every comparison, so no handler runs.
  const action = Number(packet.action)
  const handler = HANDLERS.find(([from, to]) => action >= from && action <= to)?.[2]
  return handler?.(packet)
}
