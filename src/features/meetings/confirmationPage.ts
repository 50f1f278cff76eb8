import type { Infer } from '@/common/schema'
import type { Query } from '@/frame/stack/urls'
import type { CallMemberMap } from '@/wire/webrtc'
import { readJson } from '@/common/json'
import { flag, id, list, parse, record, text } from '@/common/schema'
import { findCallRoomTag } from '@/data/messages/calls'
import { findFriends } from '@/data/people/users'

const joinForm = record({ roomTag: text, microphone: flag })
export type JoinForm = Infer<typeof joinForm>
const bookingForm = record({ title: text, description: text, dueTime: text })
const pickedUsers = list(record({ id }))

interface ConfirmationPage {
  url: string
  params?: Record<string, string>
  handover?: unknown
}

/** Accepts only friends, with their names from the contacts: a link could otherwise call anybody under any name. */
async function findPickedFriends(group: string): Promise<CallMemberMap> {
  const picked = new Set(parse(pickedUsers, readJson(group))?.map(({ id }) => id))
  const friends = (await findFriends()).filter(({ id }) => picked.has(id))
  return Object.fromEntries(friends.map(({ id, name }) => [id, name]))
}

/**
 * A link must not start or join a meeting by itself. Returns the page on which the user can confirm it, filled in with
 * the link's data; undefined if the user has joined this meeting before, for example before a reload.
 */
export async function findConfirmationPage({ type, tag, addForm, params, group }: Query, byLink = false): Promise<ConfirmationPage | undefined> {
  if (type === 'liveadd' && addForm)
    return { url: '/pages/livekit/liveadd', handover: parse(joinForm, readJson(addForm)) }
  if (type === 'booking' && params)
    return { url: '/pages/livekit/booking', handover: parse(bookingForm, readJson(params)) }
  if (type === 'quick' && group)
    return { url: '/pages/livekit/inviteBook', handover: await findPickedFriends(group) }
  if (tag && byLink && !(await findCallRoomTag(tag))?.enterTime)
    return { url: '/pages/livekit/playing', params: { tag } }
}
