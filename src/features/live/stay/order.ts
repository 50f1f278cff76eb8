import type { Room } from '../room'
import type { Talk } from './talk'
import type { Visit } from './visit'
import type { RoomExtend } from '@/wire/live'
import { watch } from 'vue'
import * as api from '@/api/live'
import { turns } from '@/common/flow/turns'
import { readJson } from '@/common/json'
import { read } from '@/common/read'
import { getAvatar } from '@/store/avatars'
import { roomExtend, STREAM } from '@/wire/live'
import { FORBIDDEN_S, SAYS } from '@/wire/roomEngine'

/** Who may do what in a room, and what the anchor sets for everybody in it */
export function orderIn(visit: Visit, talk: Talk) {
  const { id, me, isAnchor, state, devices } = visit
  const inTurn = turns()
  let extension: RoomExtend | undefined

  /** There is one text; each change begins with what the one before has made of it. */
  const extend = (change: Partial<RoomExtend>, quiet = false) => inTurn(async () => {
    const next = { ...extension!, ...change }
    await api.updateExtend(id, JSON.stringify(next), quiet)
    extension = next
  })

  const work = {
    async loadManagers() {
      state.managers = (await api.roomManageList(id)).data.map(manager => ({ ...manager, avatar: getAvatar(manager.manageId) }))
    },
    async appoint(userId) {
      await api.addRoomManage(id, userId)
    },
    async dismiss(userId) {
      await api.delRoomManage(id, userId)
      state.managers = state.managers.filter(({ manageId }) => manageId !== userId)
    },
    async forbid(userId) {
      await talk.order(SAYS.forbid, '禁言', { userID: userId, muteTime: FORBIDDEN_S })
    },
    async shutOut(userId) {
      await api.addImBlackUser(id, me.id, userId)
    },
    async setDirection(direction) {
      await devices.setDirection(direction)
      await extend({ direction })
      // Until everybody has heard of it, it can be chosen again.
      await talk.order(SAYS.direction, String(direction))
      state.direction = direction
    },
    async close() {
      await api.closeLiveRoom(id)
    },
    async keepOffAir(stopType) {
      await api.stopLiveRoom(id, stopType)
    },
  } satisfies Partial<Room>

  /** Whoever comes in later reads of it by the record. */
  const note = (change: Partial<RoomExtend>) => extension && extend(change, true).catch(error => console.debug('extension', error))
  if (isAnchor) {
    watch(() => devices.media.isSharing, isSharing => note({ streamType: isSharing ? STREAM.screen : STREAM.camera }))
    watch(() => devices.media.isMicrophoneOn, isOn => note({ isBanMute: !isOn }))
  }

  return {
    work,
    /** What the room's record says beside its fields */
    readExtension(text: string): RoomExtend | undefined {
      extension = read(roomExtend, readJson(text))
      return extension
    },
  }
}

export type Order = ReturnType<typeof orderIn>
