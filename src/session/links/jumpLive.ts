import type { Id } from '@/common/ids'
import { getImRoomIng } from '@/api/live'
import { sameId } from '@/common/ids'
import { toast, withLoadingMask } from '@/frame/overlays'
import { createPageGuard } from '@/frame/pageGuard'
import { navigate } from '@/frame/stack/stack'
import { installedVersion } from '@/platform/appVersion'
import { useUser } from '@/store/user'
import { ROOM_TYPE, ROOM_VISIBILITY } from '@/wire/live'

/** The room's position in the list from which it is opened, so that swiping continues with that list */
export interface RoomListPosition {
  type?: number
  index?: number
  size?: number
  currentPage?: number
}

let mayLeaveRoom = async () => true
/** Sets the question that is asked before another room is opened, because the user may be live. */
export const setRoomChangeGuard = (ask: () => Promise<boolean>): void => void (mayLeaveRoom = ask)

async function openRoom(id: Id, place: RoomListPosition): Promise<boolean | undefined> {
  const canContinue = createPageGuard()
  const entryCheck = installedVersion().then(version => getImRoomIng(id, version))
  const { data: { flag, isSuperUser, isPassed, type, viewAuthority } } = await withLoadingMask('正在进入直播间~', entryCheck)
  if (sameId(id, useUser().user?.id)) {
    toast('不能进入自己直播间哦~')
    return undefined
  }
  if (!flag) {
    toast('主播已经下播啦')
    return false
  }
  if (!await canContinue() || !await mayLeaveRoom())
    return undefined
  if (isSuperUser)
    return navigate('navigateTo', '/pages/live/maskPage', { params: { id, type, isSuperUser: 1, viewAuthority } })
  if (viewAuthority !== ROOM_VISIBILITY.password)
    return navigate('navigateTo', '/pages/live/live_swiper_room', { params: { id, ...place } })
  if (!isPassed)
    return navigate('navigateTo', '/pages/live/password', { params: { id, type } })
  return navigate('navigateTo', type === ROOM_TYPE.voice ? '/pages/live/voice_room' : '/pages/live/live_room', { params: { id } })
}

/**
 * Opens another user's live room. Returns false if the room has ended or can't be entered, so that lists can remove it,
 * and undefined if the user stays on the page.
 */
export async function jumpLive(id: Id, place: RoomListPosition = {}): Promise<boolean | undefined> {
  try {
    return await openRoom(id, place)
  }
  catch (error) {
    console.debug('进入直播间失败:', error)
    if (!(error instanceof Error && error.name === 'ApiError'))
      toast('进入直播间失败')
    return false
  }
}
