import type { CallKind } from './call'
import type { CallMemberMap } from '@/api/webrtc'
import type { Id } from '@/common/ids'
import { uniqueName } from '@/common/ids'
import { jump_url } from '@/frame/navigation'
import { CARD, hidePermissionCard, storage_space_text } from '@/frame/permissions'
import { useUser } from '@/store/user'
import { GroupCall } from './group'
import { PairCall } from './pair'
import { openCallPage, takeLine } from './present'

/** Calls one person. Does nothing while the line is taken. */
export function callPerson(id: Id, kind: CallKind): void {
  const { onLine, user } = useUser()
  if (onLine || !user)
    return
  const call = new PairCall(kind, true, user.id, Number(id))
  takeLine(call)
  openCallPage(call)
  call.place()
}

/** Calls several people. `method` "redirectTo" puts the call in the place of the page where they were picked. */
export function callPeople(people: CallMemberMap, kind: CallKind, gid?: number, method?: 'redirectTo'): void {
  const { onLine, user } = useUser()
  if (onLine || !user)
    return
  const call = new GroupCall({ kind, isCaller: true, me: user, tag: uniqueName(), host: user.id, people, gid })
  takeLine(call)
  openCallPage(call, method)
  call.place()
}

/** Asks whom of a group to call. */
export async function callGroup(gid: Id, kind: CallKind): Promise<void> {
  const isAllowed = await storage_space_text(CARD.microphone) && (kind === 'voice' || await storage_space_text(CARD.scan))
  hidePermissionCard()
  if (isAllowed && !useUser().onLine)
    jump_url('/pages/rtc/invite', { type: `${kind}s`, id: gid })
}

/** Asks whom of the address book to call. */
export function callFriends(kind: CallKind): void {
  jump_url('/pages/rtc/inviteBook', { type: `${kind}s` })
}
