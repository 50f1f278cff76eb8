/*
 * Sends packets in a group's name, with the group's id as sender, to one member or through
 * `deliverToGroup` to the group.
 */
import type { Packet } from '../world/messages'
import type { User } from '../world/people'
import type { Session } from '../world/sessions'
import { channel } from '../channel'
import { now } from '../clock'

type PacketFields = Partial<Pick<Packet, 'content' | 'extra' | 'title' | 'receiver'>>

/** The packet's title, which names the user whose action the chat reports */
export const createActorTitle = (actor: Readonly<User>) => ({ title: JSON.stringify({ name: actor.name }) })

export function notifyMember(uid: number, groupId: number, action: string, news: PacketFields = {}, from?: Readonly<Session>): void {
  // `news` comes last, so a `receiver` in it replaces the one in the packet, but delivery still
  // goes to `uid`.
  channel.deliver(uid, { action, sender: String(groupId), receiver: String(uid), timestamp: now(), ...news }, from)
}

export function notifyMembers(groupId: number, action: string, news: PacketFields = {}, from?: Readonly<Session>): void {
  channel.deliverToGroup({ action, sender: String(groupId), timestamp: now(), ...news }, from)
}
