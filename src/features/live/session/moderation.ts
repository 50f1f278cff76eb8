import type { Room } from '../room'
import type { RoomChat } from './chat'
import type { LiveSessionContext } from './context'
import type { RoomExtend } from '@/wire/live'
import { watch } from 'vue'
import * as api from '@/api/live'
import { createQueue } from '@/common/flow/createQueue'
import { tryParseJson } from '@/common/json'
import { tryParse } from '@/common/schema'
import { getAvatar } from '@/store/avatars'
import { roomExtend, STREAM_SOURCE } from '@/wire/live'
import { CHAT_BAN_S, ROOM_MESSAGE_TYPE } from '@/wire/roomEngine'

/** Creates the part of a live session for managers, bans and the room's settings. */
export function createModeration(context: LiveSessionContext, chat: RoomChat) {
  const { id, me, isAnchor, state, devices } = context
  const enqueue = createQueue()
  let extension: RoomExtend | undefined

  /** All settings are stored in one JSON text. Changes are queued, so that each starts from the result of the previous one. */
  const updateExtension = (change: Partial<RoomExtend>, quiet = false) => enqueue(async () => {
    const next = { ...extension!, ...change }
    await api.updateExtend(id, JSON.stringify(next), quiet)
    extension = next
  })

  const work = {
    async loadManagers() {
      state.managers = (await api.roomManageList(id)).data.map(manager => ({ ...manager, avatar: getAvatar(manager.manageId) }))
    },
    async addManager(userId) {
      await api.addRoomManage(id, userId)
    },
    async removeManager(userId) {
      await api.delRoomManage(id, userId)
      state.managers = state.managers.filter(({ manageId }) => manageId !== userId)
    },
    async disableChatFor(userId) {
      await chat.sendCommand(ROOM_MESSAGE_TYPE.forbid, '禁言', { userID: userId, muteTime: CHAT_BAN_S })
    },
    async ban(userId) {
      await api.addImBlackUser(id, me.id, userId)
    },
    async setDirection(direction) {
      await devices.setDirection(direction)
      await updateExtension({ direction })
      // Changes the state last, so that the anchor can choose the same direction again if notifying the viewers fails.
      await chat.sendCommand(ROOM_MESSAGE_TYPE.direction, String(direction))
      state.direction = direction
    },
    async closeRoom() {
      await api.closeLiveRoom(id)
    },
    async banFromBroadcasting(stopType) {
      await api.stopLiveRoom(id, stopType)
    },
  } satisfies Partial<Room>

  const saveForLaterViewers = (change: Partial<RoomExtend>) => extension && updateExtension(change, true).catch(error => console.debug('extension', error))
  if (isAnchor) {
    watch(() => devices.media.isSharing, isSharing => saveForLaterViewers({ streamType: isSharing ? STREAM_SOURCE.screen : STREAM_SOURCE.camera }))
    watch(() => devices.media.isMicrophoneOn, isOn => saveForLaterViewers({ isBanMute: !isOn }))
  }

  return {
    work,
    /** Parses the room's settings from the `extend` text of its record, and keeps them for later changes. */
    readExtension(text: string): RoomExtend | undefined {
      extension = tryParse(roomExtend, tryParseJson(text))
      return extension
    },
  }
}

export type Moderation = ReturnType<typeof createModeration>
