import type { Id } from '@/common/ids'
import { isNoResponseError } from '@/api/client'
import { getImRoomIng } from '@/api/live'
import { sameId } from '@/common/ids'
import { toast, withLoadingMask } from '@/frame/overlays'
import { navigate } from '@/frame/stack/stack'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { getRunningVersionCode } from '@/platform/appVersion'
import { useUser } from '@/store/user'
import { ROOM_TYPE, ROOM_VISIBILITY } from '@/wire/live'

/**
 * Where a live room stands in the list from which the user opens it, so that swiping leads to the next room of that
 * list
 */
export interface RoomListPosition {
  type?: number
  index?: number
  size?: number
  currentPage?: number
}

let mayLeaveRoom = async () => true
/**
 * Sets the function that is called before another live room is opened. It asks a broadcasting user whether to end the
 * broadcast, and returns false if the user wants to continue it.
 */
export const setRoomChangeGuard = (ask: () => Promise<boolean>): void => void (mayLeaveRoom = ask)

async function openRoom(id: Id, listPosition: RoomListPosition): Promise<boolean | undefined> {
  const canContinue = createStillOnPageCheck()
  const entryCheck = getRunningVersionCode().then(version => getImRoomIng(id, version))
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
    return navigate('navigateTo', '/pages/live/live_swiper_room', { params: { id, ...listPosition } })
  if (!isPassed)
    return navigate('navigateTo', '/pages/live/password', { params: { id, type } })
  return navigate('navigateTo', type === ROOM_TYPE.voice ? '/pages/live/voice_room' : '/pages/live/live_room', { params: { id } })
}

/**
 * Opens another user's live room. Returns false if the room has ended or can't be opened, so that lists can remove it,
 * and undefined if the user stays on the page or the server doesn't respond.
 */
export async function jumpLive(id: Id, listPosition: RoomListPosition = {}): Promise<boolean | undefined> {
  try {
    return await openRoom(id, listPosition)
  }
  catch (error) {
    console.debug('进入直播间失败:', error)
    if (!(error instanceof Error && error.name === 'ApiError'))
      toast('进入直播间失败')
    // Without a response, the room may still be live.
    return isNoResponseError(error) ? undefined : false
  }
}
