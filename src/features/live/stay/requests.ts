import type { Room, SeatApplication } from '../room'
import type { Visit } from './visit'
import type { EngineHeard, RoomEntrance, SeatRequest } from '@/wire/roomEngine'
import { isUnanswered } from '@/api/client'
import * as engine from '@/api/roomEngine'
import { sameId } from '@/common/ids'
import { setFollowed } from '@/features/dynamics/follow'
import { isLineFree } from '@/features/media/line'
import { CARD, storage_space_text } from '@/frame/above/permissions'
import { toast } from '@/frame/overlays'

type Settled = Extract<EngineHeard, { hear: 'settled' }>

/** Who asks for a seat, and who is asked to take one */
export function requestsIn(visit: Visit) {
  const { id, me, state } = visit
  /** The invitation that the user has accepted: the seat may be heard of before the answer, or without one. */
  let accepted: string | undefined
  /** Applications that have been looked at */
  let looked = new Set<string>()
  /** Grows with whatever is heard or asked here: an answer that was on its way by then is out of date. */
  let news = 0

  const asApplication = ({ requestId, userId, userName }: SeatRequest): SeatApplication => ({ requestId, userId, userName })

  function showApplications(applications: readonly SeatApplication[]) {
    state.applications = applications
    state.newApplications = applications.filter(({ requestId }) => !looked.has(requestId)).length
  }

  function showInvitation(invitation?: SeatRequest) {
    if (state.invitation?.requestId !== invitation?.requestId)
      state.invitation = invitation && { requestId: invitation.requestId, isByAnchor: invitation.userId === id }
  }

  function ask(request: SeatRequest) {
    if (request.requestAction === 5)
      showInvitation(request)
    else
      showApplications([...state.applications.filter(({ userId }) => userId !== request.userId), asApplication(request)])
  }

  function withdraw(gone: string) {
    showApplications(state.applications.filter(({ requestId }) => requestId !== gone))
    if (state.invitation?.requestId === gone)
      state.invitation = undefined
    if (accepted === gone)
      accepted = undefined
  }

  function settle({ result, requestAction, userName }: Settled) {
    if (requestAction === 4) {
      if (result === 'accepted')
        return toast('已同意上麦')
      if (state.ownSeat === 'asked')
        state.ownSeat = 'none'
    }
    if (result === 'cancelled')
      toast('请求已取消')
    else if (requestAction === 5)
      toast(`${userName}${result === 'accepted' ? '接受' : '拒绝'}连线`)
    else
      toast('请求被拒绝')
  }

  const mayBeHeard = async () => isLineFree() && await storage_space_text(CARD.microphone)

  async function apply(): Promise<'asked' | 'refused'> {
    if (!await mayBeHeard())
      return 'refused'
    if (!state.isFollowing) {
      await setFollowed(id, true)
      state.isFollowing = true
    }
    await engine.mobTakeSeat(id)
    news++
    if (state.ownSeat === 'none')
      state.ownSeat = 'asked'
    toast('申请连线成功，待主播同意')
    return 'asked'
  }

  const work = {
    async apply() {
      if (state.ownSeat !== 'none') {
        toast('您已申请连麦')
        return 'waiting'
      }
      if (!state.isFollowing)
        return 'follow'
      return apply()
    },
    applyAsFan: apply,
    async answerInvitation(isAccepted) {
      const { invitation } = state
      if (!invitation)
        return
      const askAgain = () => {
        if (state.invitation === invitation)
          state.invitation = { ...invitation }
      }
      // Who can't be heard just now has refused nothing.
      if (isAccepted && !await mayBeHeard())
        return askAgain()
      accepted = isAccepted ? invitation.requestId : undefined
      try {
        await engine.responseRemoteRequest(id, invitation.requestId, isAccepted)
      }
      catch (error) {
        // Who has said yes and got no answer is asked again; what the server refuses is over.
        if (isAccepted && isUnanswered(error))
          askAgain()
        else if (state.invitation === invitation)
          state.invitation = undefined
        throw error
      }
      if (state.invitation === invitation)
        state.invitation = undefined
      toast(isAccepted ? '同意连线' : '拒绝连线')
      if (isAccepted && !state.isFollowing)
        await setFollowed(id, true).then(() => state.isFollowing = true, () => {})
    },
    async lookAtApplications() {
      const before = state.applications
      const { data } = await engine.getSeatApplicationList(id)
      // Who has asked meanwhile may be missing in the answer.
      const newer = state.applications.filter(one => !before.includes(one) && !data.some(({ requestId }) => requestId === one.requestId))
      const applications = [...data.map(asApplication), ...newer]
      looked = new Set(applications.map(({ requestId }) => requestId))
      showApplications(applications)
    },
    async accept({ requestId, userName }) {
      await engine.responseRemoteRequest(id, requestId, true)
      withdraw(requestId)
      toast(`同意${userName}连线`)
    },
    async invite(userId) {
      await engine.takeUserOnSeatByAdmin(id, userId)
      toast('已发出连线邀请，等待对方应答')
    },
  } satisfies Partial<Room>

  return {
    work,
    /** The user sits: nothing is asked any more. Answers whether he wanted to. */
    seated(): boolean {
      const isWanted = state.ownSeat === 'asked' || accepted !== undefined
      accepted = undefined
      state.invitation = undefined
      return isWanted
    },
    hear(heard: EngineHeard) {
      news++
      if (heard.hear === 'request')
        ask(heard.request)
      else if (heard.hear === 'withdrawn')
        withdraw(heard.requestId)
      else if (heard.hear === 'settled')
        settle(heard)
    },
    /** Asks how things stand, until nothing has changed under the answer. What was asked before a break the server may have forgotten. */
    async whenCalm(enter: () => Promise<RoomEntrance | undefined>): Promise<RoomEntrance | undefined> {
      let before: number
      let entrance: RoomEntrance | undefined
      do {
        before = news
        entrance = await enter()
      } while (entrance && before !== news)
      return entrance
    },
    take(requests: readonly SeatRequest[]) {
      const applications = requests.filter(({ requestAction }) => requestAction === 4)
      if (state.ownSeat !== 'taken')
        state.ownSeat = applications.some(({ userId }) => sameId(userId, me.id)) ? 'asked' : 'none'
      showApplications(applications.map(asApplication))
      showInvitation(requests.find(({ requestAction }) => requestAction === 5))
    },
  }
}
