/*
 * Stores an interaction for the user `uid` and then sends that user a packet about it, after
 * checks for repeats, blocks and the visibility of the post; a failed check ends the call
 * silently.
 */
import type { Interaction } from '../world/interactions'
import { INTERACTION } from '@/wire/interaction'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { findDynamic, maySeeDynamic } from '../world/dynamics'
import { interactions, interactionsOf } from '../world/interactions'
import { hasBlockBetween, nameOf } from '../world/people'

const SENDER = '0'

/**
 * Records an interaction, such as a like or a comment, and notifies the user whom it concerns. Liking the same post
 * again notifies nobody.
 */
export function notifyInteraction(interaction: Omit<Interaction, 'id' | 'createTime'>): void {
  const { uid, from, type, childType, dynamicId, commentId } = interaction
  // All five fields must match, so a second comment with its own `commentId` counts as new.
  const isKnown = interactionsOf(uid).some(one => one.from === from && one.type === type && one.childType === childType && one.dynamicId === dynamicId && one.commentId === commentId)
  const dynamic = findDynamic(dynamicId ?? 0)
  const mayKnow = !hasBlockBetween(uid, from) && (!dynamic || maySeeDynamic(dynamic, uid))
  // Of what users do to themselves only `INTERACTION.sent` is stored, and the next check keeps it
  // from being delivered.
  if (isKnown || !mayKnow || (uid === from && type !== INTERACTION.sent))
    return
  interactions.add({ ...interaction, createTime: now() })
  if (uid === from)
    return
  channel.deliver(uid, {
    action: ACTION.interaction,
    sender: SENDER,
    receiver: String(uid),
    format: 0,
    content: JSON.stringify({ type, childType, businessContent: JSON.stringify({ sendUserName: nameOf(from) }) }),
    timestamp: now(),
  })
}
