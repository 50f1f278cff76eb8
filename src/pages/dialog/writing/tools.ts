import type { ChatHeader } from '../window/header'
import type { Tool } from '@/components/writing/tool'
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
import { positionOf } from '@/features/map/places'
import { askPage, jump_url } from '@/frame/navigation'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { useMedia } from './media'

interface Openers {
  sendPictures: () => unknown
  sendVideo: () => unknown
  call: (kind: CallKind) => unknown
}

/** What can be sent or begun in a chat beside texts. `own` takes the place of what some entries do. */
export function useTools({ peer, isGroup }: Pick<ChatHeader, 'peer' | 'isGroup'>, send: (format: number, content: string) => Promise<void>, own: Partial<Openers> = {}): Tool[] {
  const { sendFile, ...media } = useMedia(send)

  async function call(kind: CallKind) {
    const { callGroup, callPerson } = await import('@/features/calls/start')
    await (isGroup ? callGroup : callPerson)(peer, kind)
  }
  const open: Openers = { ...media, call, ...own }

  async function sendPlace() {
    const place = await askPage<PoiPick>('/pages/map/map')
    if (!place)
      return
    const { mapImg: image, name, address, location } = place
    await send(FORMAT.place, JSON.stringify({ image, address: address || name, ...positionOf(location), name }))
  }

  async function sendPeople() {
    const people = await askPage<{ id: number, name: string }[]>('/pages/album/selectPersonnel', { type: 'callingCard' })
    for (const { id, name } of people ?? [])
      await send(FORMAT.person, JSON.stringify({ id, name }))
  }

  return [
    { name: '图片', icon: PictureIcon, open: open.sendPictures },
    { name: '视频', icon: VideoIcon, open: open.sendVideo },
    { name: '语音通话', icon: VoiceCallIcon, open: () => open.call('voice') },
    { name: '视频通话', icon: VideoCallIcon, open: () => open.call('video') },
    { name: '文件', icon: FileIcon, open: sendFile },
    { name: '位置', icon: PlaceIcon, open: sendPlace },
    { name: '名片', icon: CardIcon, open: sendPeople },
    ...isGroup ? [{ name: '工分红包', icon: PacketIcon, open: () => jump_url('/pages/red_envelope/send_out', { id: peer, action: ACTION.groupMessage }) }] : [],
  ]
}
