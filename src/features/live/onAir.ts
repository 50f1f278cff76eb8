import type { LiveDevices } from './devices'
import type { LocalFile } from '@/common/fileKinds'
import type { Position } from '@/platform/position'
import type { ImRoomInfo } from '@/wire/live'
import type { PlaceAddress } from '@/wire/map'
import { isUnanswered } from '@/api/client'
import { addRoomInfo } from '@/api/live'
import { upload_file } from '@/api/upload'
import { withoutHost } from '@/common/ours'
import { serverNow } from '@/common/time/serverTime'
import { fromHere } from '@/frame/fromHere'
import { whileLoading } from '@/frame/overlays'
import { installedVersion } from '@/platform/appVersion'
import { getAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { ROOM, SEATS, STREAM, VIEWERS } from '@/wire/live'
import { ensureOpened } from '../media/attempts'
import { beginAnother, endBroadcast } from './ending'
import { prepare } from './present'

/** What an anchor has settled before going on air */
export interface Plan {
  type: ImRoomInfo['type']
  title: string
  cover?: LocalFile
  place?: Position & PlaceAddress
  viewers: ImRoomInfo['viewAuthority']
  chosen: readonly number[]
  direction: 0 | 1
}

/** Begins broadcasts from one page. Sent again because no answer came, a room is the same one. */
export function roomMaker(devices: LiveDevices) {
  let group = ''
  let sent: { file: LocalFile, url: string } | undefined
  /** No answer came to the start: the room may be on air without its anchor. */
  let isUncertain = false
  let hasLeft = false

  function endUncertain(): void {
    if (!isUncertain || !hasLeft)
      return
    isUncertain = false
    endBroadcast(undefined, true).catch(error => console.debug('end', error))
  }

  async function addressOf(file: LocalFile): Promise<string> {
    if (sent?.file !== file)
      sent = { file, url: withoutHost((await upload_file([file], 'live'))[0].url) }
    return sent.url
  }

  const masked = <T>(work: Promise<T>) => whileLoading('创建房间中...', work)

  async function goOnAir({ type, title, cover, place, viewers, chosen, direction }: Plan): Promise<boolean> {
    const isHere = fromHere()
    const { id, name } = useUser().user!
    const avatar = getAvatar(id)
    group ||= `${id}${serverNow()}`
    const bgImg = cover ? await masked(addressOf(cover)) : avatar
    if (!await isHere())
      return false
    if (!devices.media.sound)
      await ensureOpened('麦克风', devices.setMicrophone(true))
    if (!devices.media.sound)
      return false
    const room = {
      name,
      liveTitle: title,
      avatar,
      bgImg,
      lat: place?.latitude,
      lng: place?.longitude,
      pname: place?.province,
      cityName: place?.city,
      adName: place?.district,
      viewAuthority: viewers,
      uidList: viewers === VIEWERS.chosen ? [...chosen] : [],
      type: type === ROOM.voice ? '1' : '0',
      maxSeatCount: SEATS[type],
      extend: JSON.stringify({ direction, streamType: STREAM.camera, imInfo: group }),
      version: await installedVersion(),
    } as const
    const own = beginAnother()
    try {
      await masked(addRoomInfo(room, own))
    }
    catch (error) {
      devices.closeMicrophone()
      isUncertain ||= isUnanswered(error) && !own.aborted
      endUncertain()
      throw error
    }
    isUncertain = false
    group = ''
    if (!await isHere()) {
      devices.closeMicrophone()
      if (!own.aborted)
        await endBroadcast()
      return false
    }
    prepare(devices)
    return true
  }

  return {
    /** Returns false when the user has thought better of it meanwhile: then nothing is on air. */
    goOnAir,
    /** The page has closed: ends a broadcast whose start wasn't answered. */
    leave() {
      hasLeft = true
      endUncertain()
    },
  }
}
