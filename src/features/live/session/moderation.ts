/*
 * Passes the actions of managers and bans on to the server, and keeps the list of managers in the
 * shared state. A failed request rejects towards the caller before the state changes.
 */
import type { Room } from '../room'
import type { RoomChat } from './chat'
import type { LiveSessionContext } from './context'
import * as api from '@/api/live'
import { getAvatar } from '@/store/avatars'
import { CHAT_BAN_S, ROOM_MESSAGE_TYPE } from '@/wire/roomEngine'

/** Creates the part of a live session for managers and bans. */
export function createModeration({ id, me, state }: LiveSessionContext, chat: RoomChat) {
  return {
    async loadManagers() {
      state.managers = (await api.roomManageList(id)).data.map(manager => ({ ...manager, avatar: getAvatar(manager.manageId) }))
    },
    async addManager(userId) {
      // Doesn't touch `state.managers`: the new manager appears there after the next
      // `loadManagers`.
      await api.addRoomManage(id, userId)
    },
    async removeManager(userId) {
      await api.delRoomManage(id, userId)
      // Runs only once the request has succeeded, so a failed removal leaves the manager in the
      // list.
      state.managers = state.managers.filter(({ manageId }) => manageId !== userId)
    },
    async disableChatFor(userId) {
      await chat.sendCommand(ROOM_MESSAGE_TYPE.forbid, '禁言', { userID: userId, muteTime: CHAT_BAN_S })
    },
    async ban(userId) {
      await api.addImBlackUser(id, me.id, userId)
    },
    async closeRoom() {
      await api.closeLiveRoom(id)
    },
    async banFromBroadcasting(stopType) {
      await api.stopLiveRoom(id, stopType)
    },
  } satisfies Partial<Room>
}
