import type { Room, SeatApplication } from '../room'
import type { LiveSessionContext } from './context'
import type { LiveServerMessage, RoomEntrance, SeatRequest } from '@/wire/roomEngine'
import { isNoResponseError } from '@/api/client'
import * as engine from '@/api/roomEngine'
import { sameId } from '@/common/ids'
import { setUserFollowed } from '@/features/dynamics/follow'
import { ensureNotInCall } from '@/features/media/callSlot'
import { PERMISSION_CARD_INDEX, storage_space_text } from '@/frame/above/permissions'
import { toast } from '@/frame/overlays'
import { SEAT_REQUEST } from '@/wire/roomEngine'

type RequestResult = Extract<LiveServerMessage, { hear: 'settled' }>

/** Creates the part of a live session that handles applications for a seat and invitations to one. */
export function createSeatRequests(context: LiveSessionContext) {
  const { id, me, state } = context
  /**
   * Id of the invitation that the user has accepted. The new seat may appear before the response arrives, or without
   * one.
   */
  let acceptedInvitationId: string | undefined
  let seenIds = new Set<string>()
  /** Increases with every event and request: a response requested before the latest change is outdated. */
  let changeCount = 0

  const toApplication = ({ requestId, userId, userName }: SeatRequest): SeatApplication => ({ requestId, userId, userName })

  function showApplications(applications: readonly SeatApplication[]) {
    state.applications = applications
    state.newApplications = applications.filter(({ requestId }) => !seenIds.has(requestId)).length
  }

  function showInvitation(invitation?: SeatRequest) {
    if (state.invitation?.requestId !== invitation?.requestId)
      state.invitation = invitation && { requestId: invitation.requestId, isByAnchor: invitation.userId === id }
  }

  function addRequest(request: SeatRequest) {
    if (request.requestAction === SEAT_REQUEST.invitation)
      showInvitation(request)
    else
      showApplications([...state.applications.filter(({ userId }) => userId !== request.userId), toApplication(request)])
  }

  function removeRequest(removedId: string) {
    showApplications(state.applications.filter(({ requestId }) => requestId !== removedId))
    if (state.invitation?.requestId === removedId)
      state.invitation = undefined
    if (acceptedInvitationId === removedId)
      acceptedInvitationId = undefined
  }

  function showResult({ result, requestAction, userName }: RequestResult) {
    if (requestAction === SEAT_REQUEST.application) {
      if (result === 'accepted')
        return toast('已同意上麦')
      if (state.ownSeat === 'applied')
        state.ownSeat = 'none'
    }
    if (result === 'cancelled')
      toast('请求已取消')
    else if (requestAction === SEAT_REQUEST.invitation)
      toast(`${userName}${result === 'accepted' ? '接受' : '拒绝'}连线`)
    else
      toast('请求被拒绝')
  }

  const ensureMicrophoneAvailable = async () => ensureNotInCall() && await storage_space_text(PERMISSION_CARD_INDEX.microphone)

  async function sendApplication(): Promise<'applied' | 'refused'> {
    if (!await ensureMicrophoneAvailable())
      return 'refused'
    if (!state.isFollowing) {
      await setUserFollowed(id, true)
      state.isFollowing = true
    }
    await engine.mobTakeSeat(id)
    changeCount++
    if (state.ownSeat === 'none')
      state.ownSeat = 'applied'
    toast('申请连线成功，待主播同意')
    return 'applied'
  }

  const work = {
    async applyForSeat() {
      if (state.ownSeat !== 'none') {
        toast('您已申请连麦')
        return 'waiting'
      }
      if (!state.isFollowing)
        return 'follow'
      return sendApplication()
    },
    followAndApply: sendApplication,
    async answerInvitation(isAccepted) {
      const { invitation } = state
      if (!invitation)
        return
      const showAgain = () => {
        if (state.invitation === invitation)
          state.invitation = { ...invitation }
      }
      // During a call or without permission for the microphone, the invitation stays open; it isn't declined.
      if (isAccepted && !await ensureMicrophoneAvailable())
        return showAgain()
      acceptedInvitationId = isAccepted ? invitation.requestId : undefined
      try {
        await engine.responseRemoteRequest(id, invitation.requestId, isAccepted)
      }
      catch (error) {
        // Accepted, but no response came: shows the invitation again. If the server refused, it's no longer valid.
        if (isAccepted && isNoResponseError(error))
          showAgain()
        else if (state.invitation === invitation)
          state.invitation = undefined
        throw error
      }
      if (state.invitation === invitation)
        state.invitation = undefined
      toast(isAccepted ? '同意连线' : '拒绝连线')
      if (isAccepted && !state.isFollowing)
        await setUserFollowed(id, true).then(() => state.isFollowing = true, () => {})
    },
    async openApplications() {
      const before = state.applications
      const { data } = await engine.getSeatApplicationList(id)
      // Applications that arrived while the list was loading may be missing from it.
      const newer = state.applications.filter(application => !before.includes(application) && !data.some(({ requestId }) => requestId === application.requestId))
      const applications = [...data.map(toApplication), ...newer]
      seenIds = new Set(applications.map(({ requestId }) => requestId))
      showApplications(applications)
    },
    async acceptApplication({ requestId, userName }) {
      await engine.responseRemoteRequest(id, requestId, true)
      removeRequest(requestId)
      toast(`同意${userName}连线`)
    },
    async inviteToSeat(userId) {
      await engine.takeUserOnSeatByAdmin(id, userId)
      toast('已发出连线邀请，等待对方应答')
    },
  } satisfies Partial<Room>

  return {
    work,
    /**
     * Call when the user has got a seat: closes an open invitation. Returns whether the user had applied for the seat
     * or accepted an invitation.
     */
    finishRequests(): boolean {
      const wasRequested = state.ownSeat === 'applied' || acceptedInvitationId !== undefined
      acceptedInvitationId = undefined
      state.invitation = undefined
      return wasRequested
    },
    receive(message: LiveServerMessage) {
      changeCount++
      if (message.hear === 'request')
        addRequest(message.request)
      else if (message.hear === 'withdrawn')
        removeRequest(message.requestId)
      else if (message.hear === 'settled')
        showResult(message)
    },
    /**
     * Repeats the request to enter, which returns the room's state, until no seat event arrives during the request.
     * Otherwise the returned state could be outdated.
     */
    async fetchUntilStable(enter: () => Promise<RoomEntrance | undefined>): Promise<RoomEntrance | undefined> {
      let before: number
      let entrance: RoomEntrance | undefined
      do {
        before = changeCount
        entrance = await enter()
      } while (entrance && before !== changeCount)
      return entrance
    },
    setRequests(requests: readonly SeatRequest[]) {
      const applications = requests.filter(({ requestAction }) => requestAction === SEAT_REQUEST.application)
      if (state.ownSeat !== 'taken')
        state.ownSeat = applications.some(({ userId }) => sameId(userId, me.id)) ? 'applied' : 'none'
      showApplications(applications.map(toApplication))
      showInvitation(requests.find(({ requestAction }) => requestAction === SEAT_REQUEST.invitation))
    },
  }
}
