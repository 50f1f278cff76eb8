import type { LiveDevices } from './devices'
import type { Room, RoomEnd } from './room'
import type { LiveSession, LiveSessionOptions } from './session/liveSession'
import type { OpenPage } from '@/frame/stack/stack'
import type { PageParams } from '@/frame/stack/urls'
import { computed, inject, shallowRef, watch } from 'vue'
import { toastIfDeviceNotOpened } from '@/features/media/deviceErrors'
import { jump_url } from '@/frame/navigation'
import { confirm, toast, withLoadingMask } from '@/frame/overlays'
import { pageKey, usePage } from '@/frame/page'
import { back, isPageVisible, navigate, pages, removePageFromStack, topPage } from '@/frame/stack/stack'
import { waitUntilOnTop } from '@/frame/stillOnPageCheck'
import { onAppUnload } from '@/platform/appLifecycle'
import { keepScreenOn } from '@/platform/keepScreenOn'
import { setRoomChangeGuard } from '@/session/links/jumpLive'
import { sessionState as session } from '@/session/sessionState'
import { registerPreLogoutTask } from '@/session/signOut'
import { useUser } from '@/store/user'
import { ROOM_TYPE } from '@/wire/live'
import { endBroadcastOnServer } from './endBroadcastOnServer'
import { joinLiveRoom } from './session/liveSession'

export interface EntryOptions {
  /** Watches without being listed among the viewers; for super users only */
  isHidden?: boolean
  /** Creates the devices of an anchor who returns to a running broadcast, for example after a reload. */
  createDevices?: () => LiveDevices
}

type CurrentRoom = LiveSession & Pick<Room, 'leaveAndNavigate'>

const isOpen = ({ state: { phase } }: Room) => phase === 'entering' || phase === 'in'

const latestRoom = shallowRef<CurrentRoom>()
/**
 * The live room that this device is in; at most one. It's independent of its page, so that it continues while other
 * pages cover that page.
 */
export const currentRoom = computed(() => latestRoom.value && isOpen(latestRoom.value) ? latestRoom.value : undefined)
const roomPage = shallowRef<OpenPage>()

/** Joins a room and leaves the previous one. */
function joinRoom(id: number, options: LiveSessionOptions): CurrentRoom {
  currentRoom.value?.leave()
  const room: CurrentRoom = Object.assign(joinLiveRoom(id, options), { leaveAndNavigate: () => leaveAndNavigate(room) })
  latestRoom.value = room
  return room
}

/** Joins a room. If the user is in this room already, returns the running live session. */
function openRoom(id: number, { isHidden, createDevices }: EntryOptions = {}): CurrentRoom {
  if (currentRoom.value?.id === id)
    return currentRoom.value
  const room = joinRoom(id, { isHidden, devices: createDevices?.() })
  if (room.isAnchor)
    confirmResuming(room).catch(error => console.error('resume', error))
  return room
}

/**
 * Makes a page the one that shows the current room: the room is left when the page closes, even if its script couldn't
 * be loaded. Closes the page that showed a room before.
 */
function setRoomPage(page: OpenPage): void {
  const previousPage = roomPage.value
  if (previousPage === page)
    return
  roomPage.value = page
  page.hooks.unload.add(() => {
    if (roomPage.value !== page)
      return
    roomPage.value = undefined
    currentRoom.value?.leave()
  })
  if (previousPage)
    removePageFromStack(previousPage)
}

/**
 * Joins the broadcast that the user has just started, with the devices of its preview and their call slot. The room's
 * page replaces the preview's.
 */
export function openNewBroadcast(devices: LiveDevices, url: string, params: PageParams): void {
  const room = joinRoom(useUser().user!.id, { devices })
  if (!navigate('redirectTo', url, { params }))
    return room.leave()
  setRoomPage(topPage()!)
}

const READ_REFUSAL_MS = 2000

/**
 * Asks an anchor who returns to a running broadcast, for example after a reload, whether to continue. Microphone and
 * camera stay off until then; the microphone also afterwards, if it was muted before.
 */
async function confirmResuming(room: CurrentRoom): Promise<void> {
  const { devices, state } = room
  while (state.phase === 'entering')
    await new Promise(resolve => watch(() => state.phase, resolve, { once: true }))
  // Asks again if a call is ringing, which the room would hear.
  do {
    if (!roomPage.value || !await waitUntilOnTop(roomPage.value) || !isOpen(room))
      return
    const continues = await confirm('您正在直播，是否继续？', { title: '继续直播', confirmText: '继续直播', cancelText: '结束直播', ignoresBackKey: true })
    if (!isOpen(room))
      return
    if (!continues)
      return leaveAndNavigate(room)
  } while (!devices.acquireCallSlot())
  if (state.isAnchorMuted) {
    toast('您静音了')
  }
  else {
    await room.openMicrophone()
    // Leaves the message about a refused microphone visible for a moment: the camera's would replace it.
    if (isOpen(room) && !devices.media.sound)
      await new Promise(resolve => setTimeout(resolve, READ_REFUSAL_MS))
  }
  // Opens the camera separately: if it were refused together with the microphone, there would be no sound either.
  if (isOpen(room) && state.info?.type === ROOM_TYPE.video) {
    await devices.setDirection(state.direction)
    await toastIfDeviceNotOpened('相机', devices.setCamera(true))
  }
}

/**
 * Opens the live tab after a room was left or has ended. During a call or meeting only closes the room's page, because
 * opening a tab also closes the call's page, which ends the call.
 */
export function returnToLiveTab(): void {
  if (useUser().onLine && roomPage.value)
    removePageFromStack(roomPage.value)
  else
    navigate('switchTab', '/pages/live/live_list')
}

async function leaveAndNavigate(room: CurrentRoom): Promise<void> {
  if (room.isAnchor)
    return endOwnRoom(room)
  room.leave()
  returnToLiveTab()
}

/** Ends the anchor's own room and shows its statistics. If that fails, the server ends the room after a timeout. */
async function endOwnRoom(room: CurrentRoom): Promise<void> {
  room.stopPublishing()
  const figures = await withLoadingMask('正在结束直播...', endBroadcastOnServer(room.state.info?.roomCode)).catch(() => undefined)
  room.end({ by: 'anchor', figures })
}

/**
 * Called before another room or broadcast starts: asks an anchor whether to end the running broadcast, and ends it.
 * Returns false if the anchor wants to continue it.
 */
export async function confirmAndEndBroadcast(): Promise<boolean> {
  const room = currentRoom.value
  if (!room?.isAnchor)
    return true
  if (!await confirm('您正在直播，离开后直播将结束', { title: '关播提示', confirmText: '结束直播' }))
    return false
  await endOwnRoom(room)
  return true
}

setRoomChangeGuard(confirmAndEndBroadcast)

const END_MESSAGE_MS: Partial<Record<RoomEnd['by'], number>> = { kickedOut: 1000, shielding: 500, failure: 500, elsewhere: 500 }

function openPageAfterEnd({ id, isAnchor, state: { info } }: CurrentRoom, end: RoomEnd): void {
  if (end.by === 'anchor') {
    if (end.figures)
      navigate('redirectTo', '/pages/live/live_anchor_end', { params: { data: JSON.stringify(end.figures) } })
    else
      back()
  }
  else if (end.by === 'password') {
    navigate('redirectTo', '/pages/live/password', { params: { id, type: info?.type } })
  }
  else if ((end.by === 'dismissed' || end.by === 'over') && !isAnchor) {
    navigate('redirectTo', '/pages/live/live_end', { params: { id } })
  }
  else if (end.by === 'over' || end.by in END_MESSAGE_MS) {
    returnToLiveTab()
  }
}

/**
 * For pages that display live rooms: `open` joins a room, which is left when the page closes. Keeps the screen on and
 * asks before going back. When a room ends, opens the page that follows, such as the statistics, unless `onEnd` returns
 * true.
 */
export function useRoomLifecycle(onEnd: (room: Room, end: RoomEnd) => boolean = () => false) {
  const page = usePage()
  const thisPage = inject(pageKey)!
  const room = shallowRef<CurrentRoom>()
  let stopWatching = () => {}

  function onRoomEnded(opened: CurrentRoom) {
    const { end } = opened.state
    if (!end || roomPage.value !== thisPage || onEnd(opened, end))
      return
    const isTop = page.isTop()
    if (end.by === 'dismissed' && !isTop)
      toast('主播已经下播啦')
    // Closes a covered page, because its room no longer exists; but not one that is visible under a sheet, nor the
    // anchor's, which shows the statistics.
    if (!isTop && (end.by === 'user' || !(isPageVisible(thisPage) || opened.isAnchor)))
      return removePageFromStack(thisPage)
    page.after(END_MESSAGE_MS[end.by] ?? 0, async () => {
      if (await page.waitUntilOnTop() && room.value === opened)
        openPageAfterEnd(opened, end)
    })
  }

  function open(id: number, entrance?: EntryOptions): Room | undefined {
    const current = currentRoom.value
    // Other ways to another room ask the anchor first; opening a page by its address doesn't, so it must not end the
    // running broadcast.
    if (page.byLink && current?.isAnchor && current.id !== id) {
      toast('您正在直播')
      return void page.onReady(page.close)
    }
    stopWatching()
    const opened = openRoom(id, entrance)
    room.value = opened
    setRoomPage(thisPage)
    stopWatching = watch(() => opened.state.phase, () => !isOpen(opened) && room.value === opened && onRoomEnded(opened))
    return opened
  }

  async function askToLeave() {
    const { value: opened } = room
    if (!opened || !isOpen(opened))
      return jump_url()
    const { isAnchor, state: { figures: { total } } } = opened
    const agreed = isAnchor
      ? await confirm(`有${total}人正在观看你的直播\n确定结束直播？`, { title: '关播提示' })
      : await confirm('确定退出直播间吗？', { title: '退出直播' })
    if (agreed)
      await opened.leaveAndNavigate()
  }

  page.onBack(() => {
    if (!room.value || !isOpen(room.value))
      return true
    askToLeave()
    return false
  })
  const allowSleep = keepScreenOn()
  page.onUnload(() => {
    stopWatching()
    allowSleep()
  })

  return { room, open, askToLeave }
}

/** Pages that display the room themselves, or whose buttons the small window would cover */
const PAGES_WITHOUT_SMALL_WINDOW = new Set(['pages/share/live', 'pages/rtc/index', 'pages/rtc/group', 'pages/livekit/metting', 'pages/livekit/playing'])

/** The room that continues in a small floating window while other pages cover its own page */
export const smallWindowRoom = computed<Room | undefined>(() => {
  const room = currentRoom.value
  const isCovered = room && roomPage.value && pages.includes(roomPage.value) && !isPageVisible(roomPage.value)
  return isCovered && !room.isAnchor && !PAGES_WITHOUT_SMALL_WINDOW.has(topPage()?.route.path ?? '') ? room : undefined
})

/** Goes back to the room's page, closing the pages above it. */
export function returnToRoomPage(): void {
  if (roomPage.value)
    back(pages.length - 1 - pages.indexOf(roomPage.value))
}

export const leaveSmallWindowRoom = (): void => smallWindowRoom.value && currentRoom.value?.leave()

// Viewers who reload the page leave the room; an anchor can return to it for a while.
onAppUnload(() => currentRoom.value && !currentRoom.value.isAnchor && currentRoom.value.leave())
watch(() => session.phase, phase => phase === 'out' && currentRoom.value?.leave())
// Ends the broadcast before signing out: afterwards the server would refuse the request, and the room would stay live
// without its anchor.
registerPreLogoutTask(async () => {
  const room = currentRoom.value
  if (!room?.isAnchor)
    return
  room.stopPublishing()
  await endBroadcastOnServer(room.state.info?.roomCode)
})
