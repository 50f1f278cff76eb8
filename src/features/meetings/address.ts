import type { Read } from '@/common/read'
import type { Query } from '@/frame/stack/address'
import type { CallMemberMap } from '@/wire/webrtc'
import { readJson } from '@/common/json'
import { flag, id, list, read, record, text } from '@/common/read'
import { findCallRoomTag } from '@/data/messages/calls'
import { findFriends } from '@/data/people/users'

const joinForm = record({ roomTag: text, microphone: flag })
export type JoinForm = Read<typeof joinForm>
const bookingForm = record({ title: text, description: text, dueTime: text })
const pickedUsers = list(record({ id }))

interface AskingPage {
  url: string
  params?: Record<string, string>
  handover?: unknown
}

/** Only friends, by the names of the contacts: an address could call anybody by any name. */
async function findPickedFriends(group: string): Promise<CallMemberMap> {
  const picked = new Set(read(pickedUsers, readJson(group))?.map(({ id }) => id))
  const friends = (await findFriends()).filter(({ id }) => picked.has(id))
  return Object.fromEntries(friends.map(({ id, name }) => [id, name]))
}

/**
 * An address alone starts and joins no meeting. Returns the page on which the user can do it, filled in with what the
 * address says; nothing for a meeting that the user has joined before, as after a reload.
 */
export async function findAskingPage({ type, tag, addForm, params, group }: Query, byLink = false): Promise<AskingPage | undefined> {
  if (type === 'liveadd' && addForm)
    return { url: '/pages/livekit/liveadd', handover: read(joinForm, readJson(addForm)) }
  if (type === 'booking' && params)
    return { url: '/pages/livekit/booking', handover: read(bookingForm, readJson(params)) }
  if (type === 'quick' && group)
    return { url: '/pages/livekit/inviteBook', handover: await findPickedFriends(group) }
  if (tag && byLink && !(await findCallRoomTag(tag))?.enterTime)
    return { url: '/pages/livekit/playing', params: { tag } }
}
