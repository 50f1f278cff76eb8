import type { Room } from '../room'
import type { RoomChat } from './chat'
import type { LiveSessionContext } from './context'
import type { RoomExtend } from '@/wire/live'
import { watch } from 'vue'
import * as api from '@/api/live'
import { createQueue } from '@/common/flow/createQueue'
import { tryParseJson } from '@/common/json'
import { tryParseWithSchema } from '@/common/schema'
import { roomExtend, STREAM_SOURCE } from '@/wire/live'
import { ROOM_MESSAGE_TYPE } from '@/wire/roomEngine'

/**
 * Creates the part of a live session that keeps the room's settings, such as the screen direction: stores the anchor's
 * changes on the server for viewers who join later.
 */
export function createRoomSettings({ id, isAnchor, state, devices }: LiveSessionContext, chat: RoomChat) {
  const enqueue = createQueue()
  let extension: RoomExtend | undefined

  /** All settings are stored in one JSON text. Changes are queued, so that each starts from the previous result. */
  const updateExtension = (change: Partial<RoomExtend>, quiet = false) => enqueue(async () => {
    const next = { ...extension!, ...change }
    await api.updateExtend(id, JSON.stringify(next), quiet)
    extension = next
  })

  const work = {
    async setDirection(direction) {
      await devices.setDirection(direction)
      await updateExtension({ direction })
      // Changes the state last: if notifying the viewers fails, the anchor can choose the same screen direction again.
      await chat.sendCommand(ROOM_MESSAGE_TYPE.direction, String(direction))
      state.direction = direction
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
      extension = tryParseWithSchema(roomExtend, tryParseJson(text))
      return extension
    },
  }
}

export type RoomSettings = ReturnType<typeof createRoomSettings>
