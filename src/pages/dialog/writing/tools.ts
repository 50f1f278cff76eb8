/*
 * Builds the list of tools for one chat, each with a name, an icon and a function to run when it
 * is opened. Media, places and contact cards end in the caller's `send` with a format and JSON
 * content, while calls and red packets lead to other features instead.
 */
import type { ChatPeerAndRights } from '../window/chatPeerAndRights'
import type { PanelTool } from '@/components/writing/tool'
import type { CallKind } from '@/features/calls/call'
import type { PoiPick } from '@/features/map/places'
import FileIcon from '~icons/mingcute/folder-line'
import CardIcon from '~icons/mingcute/idcard-line'
import PlaceIcon from '~icons/mingcute/location-line'
import VoiceCallIcon from '~icons/mingcute/phone-line'
import PictureIcon from '~icons/mingcute/pic-line'
import PacketIcon from '~icons/mingcute/red-packet-line'
import VideoCallIcon from '~icons/mingcute/video-camera-line'
import VideoIcon from '~icons/mingcute/video-line'
import { parseCoordinates } from '@/features/map/places'
import { jump_url, openPageForResult } from '@/frame/navigation'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { createPickAndSendActions } from './media'

interface ToolActions {
  sendPictures: () => unknown
  sendVideo: () => unknown
  call: (kind: CallKind) => unknown
}

/**
 * Returns the tools below a chat's text field, for sending pictures, files, places and more, and for calls.
 * `customActions` replaces what some of them do.
 */
export function useChatTools({ peer, isGroup }: Pick<ChatPeerAndRights, 'peer' | 'isGroup'>, send: (format: number, content: string) => Promise<void>, customActions: Partial<ToolActions> = {}): PanelTool[] {
  // `sendFile` is kept apart because `customActions` can't replace it.
  const { sendFile, ...media } = createPickAndSendActions(send)

  async function call(kind: CallKind) {
    // Loaded only when a call is started, so that building the tools doesn't load the calling
    // code.
    const { openGroupCallPicker, callPerson } = await import('@/features/calls/startCall')
    await (isGroup ? openGroupCallPicker : callPerson)(peer, kind)
  }
  // Later spreads win, so a custom action replaces the default. Leave out a key to keep the
  // default: an explicit `undefined` would overwrite it.
  const actions: ToolActions = { ...media, call, ...customActions }

  async function sendPlace() {
    const place = await openPageForResult<PoiPick>('/pages/map/map')
    if (!place)
      return
    const { mapImg: image, name, address, location } = place
    // A place without an address shows its name there instead. `name` comes after the coordinates,
    // so nothing spread from them can replace it.
    await send(FORMAT.place, JSON.stringify({ image, address: address || name, ...parseCoordinates(location), name }))
  }

  async function sendContactCards() {
    const people = await openPageForResult<{ id: number, name: string }[]>('/pages/album/selectPersonnel', { type: 'callingCard' })
    // Each person becomes a separate message, sent in the chosen order: three people give three
    // messages. If one fails, the remaining ones aren't sent. Without a result, nothing is sent.
    for (const { id, name } of people ?? [])
      await send(FORMAT.person, JSON.stringify({ id, name }))
  }

  // The array order is the order of the tools. A group gets eight, other chats seven, without the
  // red packet.
  return [
    { name: '图片', icon: PictureIcon, open: actions.sendPictures },
    { name: '视频', icon: VideoIcon, open: actions.sendVideo },
    { name: '语音通话', icon: VoiceCallIcon, open: () => actions.call('voice') },
    { name: '视频通话', icon: VideoCallIcon, open: () => actions.call('video') },
    { name: '文件', icon: FileIcon, open: sendFile },
    { name: '位置', icon: PlaceIcon, open: sendPlace },
    { name: '名片', icon: CardIcon, open: sendContactCards },
    ...isGroup ? [{ name: '工分红包', icon: PacketIcon, open: () => jump_url('/pages/red_envelope/send_out', { id: peer, action: ACTION.groupMessage }) }] : [],
  ]
}
