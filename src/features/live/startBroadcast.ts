import type { LiveDevices } from './devices'
import type { LocalFile } from '@/common/files'
import type { Position } from '@/platform/position'
import type { ImRoomInfo } from '@/wire/live'
import type { PlaceAddress } from '@/wire/map'
import { isNoResponseError } from '@/api/client'
import { addRoomInfo } from '@/api/live'
import { upload_file } from '@/api/upload'
import { createQueue } from '@/common/flow/createQueue'
import { serverNow } from '@/common/time/serverTime'
import { removeLocalServerHost } from '@/common/trustedUrls'
import { withLoadingMask } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { onAppUnload } from '@/platform/appLifecycle'
import { getRunningVersionCode } from '@/platform/appVersion'
import { getAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { ROOM_TYPE, ROOM_VISIBILITY, SEAT_COUNT, STREAM_SOURCE } from '@/wire/live'
import { toastIfDeviceNotOpened } from '../media/deviceErrors'
import { cancelPendingEndRequests, endBroadcastOnServer } from './endBroadcastOnServer'

/** The anchor's settings for a new broadcast */
export interface BroadcastSettings {
  type: ImRoomInfo['type']
  title: string
  cover?: LocalFile
  place?: Position & PlaceAddress
  viewers: ImRoomInfo['viewAuthority']
  chosen: readonly number[]
  direction: 0 | 1
}

/**
 * Starts broadcasts one after the other, even from different pages: if the user has left the page, its broadcast is
 * ended before the next one starts. A request that arrived late would end the next one.
 */
const enqueueStart = createQueue()

/** Whether a broadcast may be live without its anchor, because the request that starts it has got no response */
let mayBeLive = false

async function endUnconfirmedBroadcast(): Promise<void> {
  if (!mayBeLive)
    return
  mayBeLive = false
  await endBroadcastOnServer(undefined, true).catch(error => console.debug('end', error))
}
onAppUnload(endUnconfirmedBroadcast)

/**
 * Creates the functions with which one page starts a broadcast; the page itself then opens the room's page. A retry
 * reuses the uploaded cover and the id of the room's chat.
 */
export function createBroadcastStarter(devices: LiveDevices) {
  const page = usePage()
  let group = ''
  let uploadedCover: { file: LocalFile, url: string } | undefined
  let hasPageClosed = false

  async function uploadCover(file: LocalFile): Promise<string> {
    if (uploadedCover?.file !== file)
      uploadedCover = { file, url: removeLocalServerHost((await upload_file([file], 'live'))[0].url) }
    return uploadedCover.url
  }

  const withMask = <T>(work: Promise<T>) => withLoadingMask('创建房间中...', work)

  async function startBroadcast({ type, title, cover, place, viewers, chosen, direction }: BroadcastSettings): Promise<boolean> {
    const isStillOnPage = createStillOnPageCheck()
    // Doesn't wait while another page covers this one: the broadcast would begin by itself when the user comes back.
    const canContinue = async () => page.isTop() && await isStillOnPage()
    const { id, name } = useUser().user!
    const avatar = getAvatar(id)
    group ||= `${id}${serverNow()}`
    const bgImg = cover ? await withMask(uploadCover(cover)) : avatar
    if (!await canContinue())
      return false
    if (!devices.media.sound)
      await toastIfDeviceNotOpened('麦克风', devices.setMicrophone(true))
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
      uidList: viewers === ROOM_VISIBILITY.chosen ? [...chosen] : [],
      type: type === ROOM_TYPE.voice ? '1' : '0',
      maxSeatCount: SEAT_COUNT[type],
      extend: JSON.stringify({ direction, streamType: STREAM_SOURCE.camera, imInfo: group }),
      version: await getRunningVersionCode(),
    } as const
    return withMask(enqueueStart(async () => {
      if (!await canContinue())
        return false
      cancelPendingEndRequests()
      const isEarlierUnconfirmed = mayBeLive
      mayBeLive = true
      try {
        await addRoomInfo(room)
      }
      catch (error) {
        mayBeLive = isEarlierUnconfirmed || isNoResponseError(error)
        if (hasPageClosed)
          await endUnconfirmedBroadcast()
        throw error
      }
      mayBeLive = false
      group = ''
      if (await canContinue())
        return true
      devices.closeMicrophone()
      await endBroadcastOnServer()
      return false
    }))
  }

  return {
    /**
     * Starts the broadcast. Returns false when the page was left meanwhile, or the microphone couldn't be opened: no
     * broadcast is live then.
     */
    startBroadcast,
    /** Call when the page closes: ends a broadcast whose start wasn't confirmed. */
    onPageClosed() {
      hasPageClosed = true
      enqueueStart(endUnconfirmedBroadcast)
    },
  }
}
