/*
 * Puts together the operations by which an anchor, manager or super user governs a room, and keeps
 * the room's extension, a JSON text in its record. `readExtension` takes the text into a local
 * copy, and `extend` merges changes into that copy one at a time. Until a text has been read,
 * `note` does nothing. The operations call the server first and touch the shared `state` or show
 * their toast afterwards, so a refusal leaves both alone.
 */
import type { Room } from './room'
import type { Talk } from './talk'
import type { Visit } from './visit'
import type { RoomExtend } from '@/wire/live'
import * as api from '@/api/live'
import { turns } from '@/common/flow/turns'
import { readJson } from '@/common/json'
import { read } from '@/common/read'
import { toast } from '@/frame/overlays'
import { getAvatar } from '@/store/avatars'
import { roomExtend } from '@/wire/live'
import { FORBIDDEN_S, SAYS } from '@/wire/roomEngine'

/** Who may do what in a room, and what the anchor sets for everybody in it */
export function orderIn(visit: Visit, talk: Talk) {
  const { id, me, isAnchor, state, devices } = visit
  const inTurn = turns()
  let extension: RoomExtend | undefined

  // Seats and managers are at hand; only for somebody in neither list is the server asked.
  const nameOf = async (userId: number) => state.seats.find(seat => seat.userId === userId)?.userName
    ?? state.managers.find(({ manageId }) => manageId === userId)?.username
    ?? (await api.getImUserInfo(id, userId)).data.userName

  /** There is one text; each change begins with what the one before has made of it. */
  const extend = (change: Partial<RoomExtend>) => inTurn(async () => {
    // From { direction: 0 } and a change { direction: 1 } comes { direction: 1 }; fields not named
    // in the change stay. The copy moves on only after the server has taken the text.
    const next = { ...extension!, ...change }
    await api.updateExtend(id, JSON.stringify(next))
    extension = next
  })

  const work = {
    async loadManagers() {
      state.managers = (await api.roomManageList(id)).data.map(manager => ({ ...manager, avatar: getAvatar(manager.manageId) }))
    },
    async appoint(userId) {
      const name = await nameOf(userId)
      await api.addRoomManage(id, userId)
      toast(`您把${name}设置成管理员`)
      await work.loadManagers()
    },
    async dismiss(userId) {
      const name = await nameOf(userId)
      await api.delRoomManage(id, userId)
      state.managers = state.managers.filter(({ manageId }) => manageId !== userId)
      toast(`您把${name}移除管理员`)
    },
    async forbid(userId) {
      const name = await nameOf(userId)
      // The reason is shown here and the error passed on, so the toast of success below is skipped
      // and the caller still learns of the failure.
      await talk.send(SAYS.forbid, '禁言', { userID: userId, muteTime: FORBIDDEN_S, name }).catch((error) => {
        toast(error.message)
        throw error
      })
      toast(`${name}禁言两小时`)
    },
    async shutOut(userId) {
      const name = await nameOf(userId)
      await api.addImBlackUser(id, me.id, userId)
      toast(`您把${name}踢出直播间`)
    },
    async setDirection(direction) {
      // Each step waits for the one before: if the devices or the record refuse, `state.direction`
      // keeps its old value and the room is told nothing.
      await devices.setDirection(direction)
      await extend({ direction })
      state.direction = direction
      await talk.send(SAYS.direction, String(direction))
      toast('切换成功')
    },
    async close() {
      await api.closeLiveRoom(id)
    },
    async keepOffAir(stopType) {
      await api.stopLiveRoom(id, stopType)
    },
  } satisfies Partial<Room>

  return {
    work,
    /** What the room's record says beside its fields */
    readExtension(text: string): RoomExtend | undefined {
      extension = read(roomExtend, readJson(text))
      return extension
    },
    /** Whoever comes in later reads of it by the record. */
    note(change: Partial<RoomExtend>) {
      if (isAnchor && extension)
        extend(change).catch(error => console.debug('extension', error))
    },
  }
}
