import type { Packet } from '../world/messages'
import type { User } from '../world/people'
import type { Session } from '../world/sessions'
import { channel } from '../channel'
import { now } from '../clock'

type PacketFields = Partial<Pick<Packet, 'content' | 'extra' | 'title' | 'receiver'>>

/** Creates the `title` of a group packet, which names the user who made the change. The chat displays that name. */
export const createActorTitleField = (actor: Readonly<User>) => ({ title: JSON.stringify({ name: actor.name }) })

export function notifyGroupMember(uid: number, groupId: number, action: string, fields: PacketFields = {}, from?: Readonly<Session>): void {
  channel.deliver(uid, { action, sender: String(groupId), receiver: String(uid), timestamp: now(), ...fields }, from)
}

export function notifyGroup(groupId: number, action: string, fields: PacketFields = {}, from?: Readonly<Session>): void {
  channel.deliverToGroup({ action, sender: String(groupId), timestamp: now(), ...fields }, from)
}
