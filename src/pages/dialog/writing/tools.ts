import type { ChatHeader } from '../window/header'
import type { Tool } from '@/components/writing/tool'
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

export function useTools({ peer, isGroup }: ChatHeader, send: (format: number, content: string) => Promise<void>): Tool[] {
  const { sendPictures, sendVideo, sendFile } = useMedia(send)

  const call = (kind: 'voice' | 'video') => async () => {
    const { callGroup, callPerson } = await import('@/features/calls/start')
    await (isGroup ? callGroup : callPerson)(peer, kind)
  }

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
    { name: '图片', icon: PictureIcon, open: sendPictures },
    { name: '视频', icon: VideoIcon, open: sendVideo },
    { name: '语音通话', icon: VoiceCallIcon, open: call('voice') },
    { name: '视频通话', icon: VideoCallIcon, open: call('video') },
    { name: '文件', icon: FileIcon, open: sendFile },
    { name: '位置', icon: PlaceIcon, open: sendPlace },
    { name: '名片', icon: CardIcon, open: sendPeople },
    ...isGroup ? [{ name: '工分红包', icon: PacketIcon, open: () => jump_url('/pages/red_envelope/send_out', { id: peer, action: ACTION.groupMessage }) }] : [],
  ]
}
