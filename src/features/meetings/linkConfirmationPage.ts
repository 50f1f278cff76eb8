import type { Infer } from '@/common/schema'
import type { Query } from '@/frame/stack/urls'
import type { CallMemberMap } from '@/wire/webrtc'
import { tryParseJson } from '@/common/json'
import { flag, id, list, record, text, tryParseWithSchema } from '@/common/schema'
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

/**
 * Returns the friends among the people that a link wants to invite, with their names from the contacts. Otherwise a
 * link could call strangers, or call friends under false names.
 */
async function findPickedFriends(group: string): Promise<CallMemberMap> {
  const picked = new Set(tryParseWithSchema(pickedUsers, tryParseJson(group))?.map(({ id }) => id))
  const friends = (await findFriends()).filter(({ id }) => picked.has(id))
  return Object.fromEntries(friends.map(({ id, name }) => [id, name]))
}

/**
 * Returns the page on which the user confirms what a link asks for, filled in with the link's data: a link must not
 * start or join a meeting by itself. Undefined if nothing needs to be confirmed, for example when the user has joined
 * this meeting before and reloads its page.
 */
export async function resolveLinkConfirmationPage({ type, tag, addForm, params, group }: Query, byLink = false): Promise<ConfirmationPage | undefined> {
  if (type === 'liveadd' && addForm)
    return { url: '/pages/livekit/liveadd', handover: tryParseWithSchema(joinForm, tryParseJson(addForm)) }
  if (type === 'booking' && params)
    return { url: '/pages/livekit/booking', handover: tryParseWithSchema(bookingForm, tryParseJson(params)) }
  if (type === 'quick' && group)
    return { url: '/pages/livekit/inviteBook', handover: await findPickedFriends(group) }
  if (tag && byLink && !(await findCallRoomTag(tag))?.enterTime)
    return { url: '/pages/livekit/playing', params: { tag } }
}
