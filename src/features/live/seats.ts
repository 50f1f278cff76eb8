/*
 * Keeps a user's seat, the requests around it and the microphone in step with the server. What the
 * server reports enters through `hear`; a newer list goes to `takeList`, which calls `sit` or
 * `rise` when the own entry appears or vanishes. What the user does goes through `work`, whose
 * requests may be overtaken by such a list, so results are checked against the state after each
 * wait. In `state.ownSeat` 0 is no seat, 1 an application and 2 a seat.
 */
import type { Room, RoomSeat, SeatApplication } from './room'
import type { Talk } from './talk'
import type { Visit } from './visit'
import type { EngineHeard, SeatList, SeatRequest } from '@/wire/roomEngine'
import { ApiError } from '@/api/client'
import * as engine from '@/api/roomEngine'
import { turns } from '@/common/flow/turns'
import { setFollowed } from '@/features/dynamics/follow'
import { isLineFree } from '@/features/media/line'
import { toast } from '@/frame/overlays'
import { CARD, storage_space_text } from '@/frame/permissions'
import { getAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { SAYS } from '@/wire/roomEngine'

type Settled = Extract<EngineHeard, { hear: 'settled' }>

/** Who sits, who asks for a seat, and the microphones. The server's list of seats leads; everything here follows it. */
export function seatsIn(visit: Visit, talk: Talk) {
  const { id, me, isAnchor, state, devices } = visit
  /** One microphone changes at a time. */
  const inTurn = turns()
  // Number of the last list taken; -1 lets a first list numbered 0 through.
  let number = -1
  // Whether the own entry was in the last list. It also turns true for the anchor, whose `ownSeat`
  // isn't touched by lists.
  let isSeated = false
  /** As the server's list has it */
  let isMutedForOthers = false
  /** The invitation that the user has accepted: the seat may be heard of before the answer, or without one. */
  let accepted: string | undefined

  const people = <Person extends { userId: number }>(person: Person) => ({ ...person, avatarUrl: getAvatar(person.userId) })
  const showMicrophone = () => {
    const { isSilenced, isMicrophoneOn } = devices.media
    // A ban outweighs the rest. Without a seat it reads 'open' even though the microphone is off,
    // so 'muted' is only said of somebody seated.
    state.ownMicrophone = isSilenced ? 'banned' : isMicrophoneOn || !isSeated ? 'open' : 'muted'
  }

  /** The server closes or opens nothing here by itself: an own mute stays one, whatever managers do. */
  async function openMicrophone(isOn: boolean) {
    // A refusal ends here with a toast and isn't thrown; callers have to look at `isMicrophoneOn`
    // to know what came of it.
    try {
      await devices.setMicrophone(isOn)
    }
    catch (error) {
      console.debug('microphone', error)
      toast('已拒绝申请麦克风权限')
    }
    // The room may have been left during the wait, and a microphone opened too late would stay on.
    if (!visit.isOpen())
      devices.closeMicrophone()
    showMicrophone()
  }

  const tellMicrophone = (isOn: boolean) => talk.order(isOn ? SAYS.microphoneOn : SAYS.microphoneOff, isOn ? '您取消静音了' : '您静音了', { receiveId: me.id }, true)

  /** What the others read of the own microphone is what it is. */
  async function agree(isMuted: boolean) {
    // If the list says muted while the microphone is on, `isOff` is false and differs from true,
    // so "on" is told. When both agree nothing is sent. A failure is only logged; the next list
    // compares anew.
    const isOff = !devices.media.isMicrophoneOn
    if (isOff !== isMuted)
      await tellMicrophone(!isOff).catch(error => console.debug('microphone', error))
  }

  /** `isWanted`: by a tap, which is the only way to open a microphone. Nor does it open in a call: the room would hear it. */
  function sit(isWanted: boolean) {
    // Decided now and not in the queue, so a call that begins or ends later doesn't change it.
    const opens = isWanted && !useUser().onLine
    isSeated = true
    accepted = undefined
    state.ownSeat = 2
    state.invitation = undefined
    inTurn(async () => {
      // Looked at when its turn comes, as a change queued earlier may have opened the microphone
      // already.
      if (opens && !devices.media.sound)
        await openMicrophone(true)
      showMicrophone()
    })
  }

  function rise() {
    isSeated = false
    state.ownSeat = 0
    devices.closeMicrophone()
    showMicrophone()
  }

  function takeList({ number: next, seats }: SeatList) {
    // Lists can arrive late or twice: after number 7, another 7 or a 6 is dropped and 8 is taken.
    if (next <= number)
      return
    number = next
    const anchor = seats.find(({ userId }) => userId === id)
    state.isAnchorMuted = !!anchor && (anchor.isMuted || anchor.isBanned)
    state.seats = seats.filter(({ userId }) => userId !== id).map((seat): RoomSeat => ({ ...people(seat), isBanMute: seat.isBanned || seat.isMuted }))
    const own = seats.find(({ userId }) => userId === me.id)
    // Somebody who has only applied is missing here too, and stays an applicant: `rise` is for
    // those who sat.
    if (!own) {
      if (isSeated && !isAnchor)
        rise()
      return
    }
    // Read before `sit` resets both signs of a wish. Without either, as when a list shows a seat
    // not asked for here, the user sits with the microphone closed.
    if (!isAnchor && !isSeated)
      sit(state.ownSeat === 1 || accepted !== undefined)
    isSeated = true
    // Only a difference is acted on, so further lists with the same ban bring no second toast.
    if (own.isBanned !== devices.media.isSilenced) {
      devices.silence(own.isBanned)
      toast(own.isBanned ? '您被禁麦了' : '您的麦解禁了')
    }
    showMicrophone()
    isMutedForOthers = own.isMuted
    // The value is read when the turn comes: if two lists arrive during a wait, both turns compare
    // with the later one.
    inTurn(() => agree(isMutedForOthers))
  }

  const asApplication = ({ requestId, userId, userName }: SeatRequest): SeatApplication => people({ requestId, userId, userName })

  function ask(request: SeatRequest) {
    // Action 5 invites this user. A repeated request keeps the object, because `answerInvitation`
    // recognises its invitation by identity.
    if (request.requestAction === 5) {
      if (state.invitation?.requestId !== request.requestId)
        state.invitation = { requestId: request.requestId, isByAnchor: request.userId === id }
      return
    }
    // One application per person: a new one replaces the old and goes to the end.
    state.applications = [...state.applications.filter(({ userId }) => userId !== request.userId), asApplication(request)]
    state.newApplications++
  }

  function settle({ result, requestAction, userName }: Settled) {
    // Action 4 is the user's own application. Acceptance changes no seat here, that comes with the
    // list; a refusal takes back only a pending 1, not a seat already taken.
    if (requestAction === 4) {
      if (result === 'accepted')
        return toast('已同意上麦')
      if (state.ownSeat === 1)
        state.ownSeat = 0
    }
    if (result === 'cancelled')
      toast('请求已取消')
    else if (requestAction === 5)
      toast(`${userName}${result === 'accepted' ? '接受' : '拒绝'}连线`)
    else
      toast('请求被拒绝')
  }

  // The line comes first, so nobody in a call is asked for the permission.
  const mayBeHeard = async () => isLineFree() && await storage_space_text(CARD.microphone)

  async function apply(): Promise<'asked' | 'refused'> {
    if (!await mayBeHeard())
      return 'refused'
    await engine.mobTakeSeat(id)
    // A list may have brought the seat during the request; 2 must not fall back to 1.
    if (state.ownSeat === 0)
      state.ownSeat = 1
    toast('申请连线成功，待主播同意')
    return 'asked'
  }

  const work = {
    async apply() {
      if (state.ownSeat) {
        toast('您已申请连麦')
        return 'waiting'
      }
      if (!state.isFollowing)
        return 'follow'
      return apply()
    },
    async applyAsFan() {
      if (!state.isFollowing) {
        await setFollowed(id, true)
        state.isFollowing = true
      }
      await apply()
    },
    async answerInvitation(isAccepted) {
      const { invitation } = state
      if (!invitation)
        return
      // A yes without a free line or the permission reaches the server as a no.
      const agrees = isAccepted && await mayBeHeard()
      accepted = agrees ? invitation.requestId : undefined
      try {
        await engine.responseRemoteRequest(id, invitation.requestId, agrees)
      }
      catch (error) {
        // If the invitation was withdrawn, replaced or used up by a seat meanwhile, there is
        // nothing to put back. A code of 0 keeps it, 500 drops it.
        if (state.invitation === invitation)
          // Who has said yes and got no answer is asked again; what the server refuses is over.
          state.invitation = agrees && !(error instanceof ApiError && error.code) ? { ...invitation } : undefined
        throw error
      }
      if (state.invitation === invitation)
        state.invitation = undefined
      toast(agrees ? '同意连线' : '拒绝连线')
      // The invitation is answered by now, so a failure to follow is passed over.
      if (agrees && !state.isFollowing)
        await setFollowed(id, true).then(() => state.isFollowing = true, () => {})
    },
    async leaveSeat() {
      // Nobody hears what is said on the way out.
      await devices.setMicrophone(false)
      try {
        await engine.leaveSeat(id)
        rise()
      }
      catch (error) {
        // Still on the seat, who wanted to go opens the microphone again himself.
        if (isSeated) {
          showMicrophone()
          inTurn(() => agree(isMutedForOthers))
        }
        throw error
      }
    },
    async mute(isMuted) {
      if (devices.media.isSilenced)
        return toast('您被禁麦了')
      await inTurn(async () => {
        await openMicrophone(!isMuted)
        // Equal means the change failed: asked to unmute, `isMuted` is false, and a refused
        // microphone is still false. Nothing is announced then.
        if (devices.media.isMicrophoneOn === isMuted)
          return
        toast(isMuted ? '您静音了' : '您取消静音了')
        await tellMicrophone(!isMuted).catch(error => console.debug('microphone', error))
      })
    },
    async lookAtApplications() {
      const before = state.applications
      const { data } = await engine.getSeatApplicationList(id)
      // Who has asked meanwhile may be missing in the answer.
      const newer = state.applications.filter(one => !before.includes(one) && !data.some(({ requestId }) => requestId === one.requestId))
      state.applications = [...data.map(asApplication), ...newer]
      state.newApplications = 0
    },
    async accept({ requestId, userName }) {
      await engine.responseRemoteRequest(id, requestId, true)
      state.applications = state.applications.filter(one => one.requestId !== requestId)
      toast(`同意${userName}连线`)
    },
    async invite(userId) {
      await engine.takeUserOnSeatByAdmin(id, userId)
      toast('已发出连线邀请，等待对方应答')
    },
    async guests(next) {
      const { data: { userInfoList, nextSequence } } = await engine.getUserList(id, next)
      // A `nextSequence` of 0 becomes undefined, the sign of the last page.
      return { people: userInfoList.map(people), next: nextSequence || undefined }
    },
    async takeOff(userId) {
      await engine.kickUserOffSeatByAdmin(id, userId)
    },
    async ban(userId, isBanned) {
      await talk.order(isBanned ? SAYS.microphoneOff : SAYS.microphoneOn, isBanned ? '您被禁麦了' : '您的麦解禁了', { receiveId: userId })
    },
  } satisfies Partial<Room>

  return {
    work,
    takeList,
    hear(heard: EngineHeard) {
      if (heard.hear === 'seats') {
        takeList(heard.list)
        if (heard.left)
          toast(`${heard.left}下麦`)
      }
      else if (heard.hear === 'request') {
        ask(heard.request)
      }
      else if (heard.hear === 'withdrawn') {
        // The id may belong to an application or to the invitation, so both are searched.
        // Forgetting `accepted` keeps a later seat from opening the microphone on a withdrawn
        // invitation.
        state.applications = state.applications.filter(({ requestId }) => requestId !== heard.requestId)
        if (state.invitation?.requestId === heard.requestId)
          state.invitation = undefined
        if (accepted === heard.requestId)
          accepted = undefined
      }
      else if (heard.hear === 'settled') {
        settle(heard)
      }
    },
  }
}
