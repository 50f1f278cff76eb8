import type { CallKind } from './call'
import type { Id } from '@/common/ids'
import type { CallMemberMap } from '@/wire/webrtc'
import { createRandomId, sameId } from '@/common/ids'
import { findMembers } from '@/data/people/groups'
import { hidePermissionCard, PERMISSION_CARD_INDEX, storage_space_text } from '@/frame/above/permissions'
import { jump_url } from '@/frame/navigation'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { useUser } from '@/store/user'
import { ensureNotInCall } from '../media/callSlot'
import { openCallPage, setCurrentCallUntilEnded } from './currentCall'
import { GroupCall } from './groupCall'
import { callPersonByPlugin, handleGroupMetting, isUIKitEnable, pickAndCallByPlugin, startGroupCallByPlugin } from './nativeRtc'
import { PairCall } from './pairCall'

const logFailure = (work: Promise<void>) => void work.catch(error => console.error('call plug-in', error))

export function callPerson(id: Id, kind: CallKind): void {
  const { callId, user } = useUser()
  // Ignores a second tap while this person is being called.
  if (!user || sameId(callId, id) || !ensureNotInCall())
    return
  if (isUIKitEnable())
    return logFailure(callPersonByPlugin(Number(id), kind))
  const call = new PairCall(kind, true, user.id, Number(id))
  setCurrentCallUntilEnded(call)
  openCallPage(call)
  call.dial()
}

/** Starts a group call. With `method` "redirectTo" the call's page replaces the page where the people were picked. */
export function startGroupCall(people: CallMemberMap, kind: CallKind, gid?: number, method?: 'redirectTo'): void {
  const { user } = useUser()
  if (!user || !ensureNotInCall())
    return
  if (isUIKitEnable())
    return logFailure(startGroupCallByPlugin(people, kind))
  const call = new GroupCall({ kind, isCaller: true, me: user, tag: createRandomId(), host: user.id, people, gid })
  setCurrentCallUntilEnded(call)
  openCallPage(call, method)
  call.dial()
}

/**
 * Explains why a call needs the microphone and, for video, the camera, and requests the permissions. Returns whether
 * they are granted.
 */
export async function requestCallPermissions(kind: CallKind): Promise<boolean> {
  const isAllowed = await storage_space_text(PERMISSION_CARD_INDEX.microphone) && (kind === 'voice' || await storage_space_text(PERMISSION_CARD_INDEX.scan))
  hidePermissionCard()
  return isAllowed
}

/**
 * Requests the permissions for a call and opens the page on which the user picks the group's members to call. On phones
 * with the call plug-in, passes all members to the plug-in instead, which runs the group call as a meeting.
 */
export async function openGroupCallPicker(gid: Id, kind: CallKind): Promise<void> {
  if (!ensureNotInCall())
    return
  const canContinue = createStillOnPageCheck()
  const isAllowed = await requestCallPermissions(kind)
  const { onLine, user } = useUser()
  if (!isAllowed || onLine)
    return
  if (isUIKitEnable()) {
    const members = await findMembers(gid)
    await handleGroupMetting(members.filter(({ uid }) => uid !== user?.id).map(({ uid, alias, name }) => ({ id: uid, name: alias || name })))
  }
  else if (await canContinue()) {
    jump_url('/pages/rtc/invite', { type: `${kind}s`, id: gid })
  }
}

/** Opens the page on which the user picks friends for a group call, or the list of the call plug-in. */
export function openGroupCallFriendPicker(kind: CallKind): void {
  if (!ensureNotInCall())
    return
  if (isUIKitEnable())
    logFailure(pickAndCallByPlugin(kind))
  else
    jump_url('/pages/rtc/inviteBook', { type: `${kind}s` })
}
