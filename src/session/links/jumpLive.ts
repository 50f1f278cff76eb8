import type { Id } from '@/common/ids'
import { getImRoomIng } from '@/api/live'
import { sameId } from '@/common/ids'
import { fromHere } from '@/frame/fromHere'
import { toast, whileLoading } from '@/frame/overlays'
import { navigate } from '@/frame/stack/stack'
import { installedVersion } from '@/platform/appVersion'
import { useUser } from '@/store/user'
import { ROOM, VIEWERS } from '@/wire/live'

/** Where the room stands in the list that the user comes from: its category and position, the size of a page and how many are loaded */
export interface ListPlace {
  type?: number
  index?: number
  size?: number
  currentPage?: number
}

let mayLeaveRoom = async () => true
/** Asked before another room is opened: whoever is on air has something to lose. */
export const askBeforeRoom = (ask: () => Promise<boolean>): void => void (mayLeaveRoom = ask)

async function enter(id: Id, place: ListPlace): Promise<boolean | undefined> {
  const isHere = fromHere()
  const looked = installedVersion().then(version => getImRoomIng(id, version))
  const { data: { flag, isSuperUser, isPassed, type, viewAuthority } } = await whileLoading('正在进入直播间~', looked)
  if (sameId(id, useUser().user?.id)) {
    toast('不能进入自己直播间哦~')
    return undefined
  }
  if (!flag) {
    toast('主播已经下播啦')
    return false
  }
  if (!await isHere() || !await mayLeaveRoom())
    return undefined
  if (isSuperUser)
    return navigate('navigateTo', '/pages/live/maskPage', { params: { id, type, isSuperUser: 1, viewAuthority } })
  if (viewAuthority !== VIEWERS.password)
    return navigate('navigateTo', '/pages/live/live_swiper_room', { params: { id, ...place } })
  if (!isPassed)
    return navigate('navigateTo', '/pages/live/password', { params: { id, type } })
  return navigate('navigateTo', type === ROOM.voice ? '/pages/live/voice_room' : '/pages/live/live_room', { params: { id } })
}

/**
 * The one way into somebody else's room, from wherever its id comes. Answers false when it isn't on air or can't be
 * entered, so that a list may drop it, and nothing when the user stays where he is.
 */
export async function jumpLive(id: Id, place: ListPlace = {}): Promise<boolean | undefined> {
  try {
    return await enter(id, place)
  }
  catch (error) {
    console.debug('进入直播间失败:', error)
    if (!(error instanceof Error && error.name === 'ApiError'))
      toast('进入直播间失败')
    return false
  }
}
