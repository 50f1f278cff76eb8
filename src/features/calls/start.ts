import type { CallKind } from './call'
import type { Id } from '@/common/ids'
import type { CallMemberMap } from '@/wire/webrtc'
import { sameId, uniqueName } from '@/common/ids'
import { findMembers } from '@/data/people/groups'
import { CARD, hidePermissionCard, storage_space_text } from '@/frame/above/permissions'
import { fromHere } from '@/frame/fromHere'
import { jump_url } from '@/frame/navigation'
import { useUser } from '@/store/user'
import { isLineFree } from '../media/line'
import { GroupCall } from './group'
import { callMulti, callSingle, handleGroupMetting, isUIKitEnable, recallRoom } from './nativeRtc'
import { PairCall } from './pair'
import { begin, openCallPage } from './present'

const quietly = (work: Promise<void>) => void work.catch(error => console.error('call plug-in', error))

/** Calls one person. */
export function callPerson(id: Id, kind: CallKind): void {
  const { callId, user } = useUser()
  // A second tap asks for nothing new.
  if (!user || sameId(callId, id) || !isLineFree())
    return
  if (isUIKitEnable())
    return quietly(callSingle(Number(id), kind))
  const call = new PairCall(kind, true, user.id, Number(id))
  begin(call)
  openCallPage(call)
  call.place()
}

/** Calls several people. `method` "redirectTo" puts the call in the place of the page where they were picked. */
export function callPeople(people: CallMemberMap, kind: CallKind, gid?: number, method?: 'redirectTo'): void {
  const { user } = useUser()
  if (!user || !isLineFree())
    return
  if (isUIKitEnable())
    return quietly(recallRoom(people, kind))
  const call = new GroupCall({ kind, isCaller: true, me: user, tag: uniqueName(), host: user.id, people, gid })
  begin(call)
  openCallPage(call, method)
  call.place()
}

/** Shows why a call needs the microphone and, with a picture, the camera. Answers whether the user agrees. */
export async function agreesToCall(kind: CallKind): Promise<boolean> {
  const isAllowed = await storage_space_text(CARD.microphone) && (kind === 'voice' || await storage_space_text(CARD.scan))
  hidePermissionCard()
  return isAllowed
}

/** Asks whom of a group to call. */
export async function callGroup(gid: Id, kind: CallKind): Promise<void> {
  if (!isLineFree())
    return
  const isHere = fromHere()
  const isAllowed = await agreesToCall(kind)
  const { onLine, user } = useUser()
  if (!isAllowed || onLine)
    return
  if (isUIKitEnable()) {
    const members = await findMembers(gid)
    await handleGroupMetting(members.filter(({ uid }) => uid !== user?.id).map(({ uid, alias, name }) => ({ id: uid, name: alias || name })))
  }
  else if (await isHere()) {
    jump_url('/pages/rtc/invite', { type: `${kind}s`, id: gid })
  }
}

/** Asks whom of the address book to call. */
export function callFriends(kind: CallKind): void {
  if (!isLineFree())
    return
  if (isUIKitEnable())
    quietly(callMulti(kind))
  else
    jump_url('/pages/rtc/inviteBook', { type: `${kind}s` })
}
