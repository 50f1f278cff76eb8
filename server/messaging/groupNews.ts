/*
 * Builds packets about a group event and hands them to the channel, for one user or for the whole
 * group, with the group's id as the sender.
 */
import type { Packet } from '../world/messages'
import type { User } from '../world/people'
import type { Session } from '../world/sessions'
import { channel } from '../channel'
import { now } from '../clock'

type News = Partial<Pick<Packet, 'content' | 'extra' | 'title' | 'receiver'>>

/** Names who did it, as the line in the chat reads. */
export const by = (actor: Readonly<User>) => ({ title: JSON.stringify({ name: actor.name }) })

/**
 * `news` is spread last, so a `receiver` in it replaces `uid`, though delivery still goes to
 * `uid`.
 */
export function tellMember(uid: number, groupId: number, action: string, news: News = {}, from?: Readonly<Session>): void {
  channel.deliver(uid, { action, sender: String(groupId), receiver: String(uid), timestamp: now(), ...news }, from)
}

export function tellMembers(groupId: number, action: string, news: News = {}, from?: Readonly<Session>): void {
  channel.deliverToGroup({ action, sender: String(groupId), timestamp: now(), ...news }, from)
}
