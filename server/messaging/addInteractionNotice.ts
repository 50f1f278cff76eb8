import type { Interaction } from '../world/interactions'
import { INTERACTION } from '@/wire/interaction'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { dynamics, maySeeDynamic } from '../world/dynamics'
import { interactions, interactionsOf } from '../world/interactions'
import { hasBlockBetween, nameOf } from '../world/people'

const SENDER = '0'

/**
 * Records an interaction, such as a like, a comment or a new follower, and notifies the user whom it concerns. Does
 * nothing when it is recorded already, when that user may not see the post, or when either has blocked the other. Of
 * what users do to their own posts, records only the comments that they have sent, and notifies nobody.
 */
export function addInteractionNotice(interaction: Omit<Interaction, 'id' | 'createTime'>): void {
  const { uid, from, type, childType, dynamicId, commentId } = interaction
  const isRecorded = interactionsOf(uid).some(one => one.from === from && one.type === type && one.childType === childType && one.dynamicId === dynamicId && one.commentId === commentId)
  const dynamic = dynamics.get(dynamicId ?? 0)
  const mayNotify = !hasBlockBetween(uid, from) && (!dynamic || maySeeDynamic(dynamic, uid))
  if (isRecorded || !mayNotify || (uid === from && type !== INTERACTION.sent))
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
