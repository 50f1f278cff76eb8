import type { LiveDevices } from './devices'
import type { Room, RoomEnd } from './room'
import type { LiveSession } from './session/liveSession'
import type { CallSlot } from '@/features/media/callSlot'
import type { OpenPage } from '@/frame/stack/stack'
import { computed, inject, shallowRef, watch } from 'vue'
import { acquireCallSlot } from '@/features/media/callSlot'
import { toastIfDeviceNotOpened } from '@/features/media/deviceErrors'
import { jump_url } from '@/frame/navigation'
import { confirm, toast, withLoadingMask } from '@/frame/overlays'
import { pageKey, usePage } from '@/frame/page'
import { back, isPageVisible, navigate, pages, removePageFromStack, topPage } from '@/frame/stack/stack'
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
  /** Creates the anchor's devices if `passDevicesToBroadcast` wasn't called before, for example after a reload. */
  createDevices?: () => LiveDevices
}

type CurrentRoom = LiveSession & Pick<Room, 'leaveAndNavigate'>

/**
 * The live room that this device is in; at most one. It's independent of its page, so that it continues while other
 * pages cover that page.
 */
export const currentRoom = shallowRef<CurrentRoom>()
const roomPage = shallowRef<OpenPage>()

/** Devices that the anchor has opened for the room that starts next */
let handedOverDevices: LiveDevices | undefined
/** Called when a broadcast has started: the anchor's room, which opens next, continues with these devices. */
export const passDevicesToBroadcast = (devices: LiveDevices): void => void (handedOverDevices = devices)

const isOpen = ({ state: { phase } }: Room) => phase === 'entering' || phase === 'in'

/** Joins a room and leaves the previous one. If the user is in this room already, returns the running live session. */
function openRoom(id: number, { isHidden, createDevices }: EntryOptions = {}): CurrentRoom {
  const existing = currentRoom.value
  if (existing?.id === id && isOpen(existing))
    return existing
  existing?.leave()
  const isNewBroadcast = !!handedOverDevices
  const devices = handedOverDevices ?? createDevices?.()
  handedOverDevices = undefined
  const room: CurrentRoom = Object.assign(joinLiveRoom(id, { isHidden, devices }), { leaveAndNavigate: () => leaveAndNavigate(room) })
  currentRoom.value = room
  holdCallSlot(room)
  if (room.isAnchor && !isNewBroadcast)
    confirmResuming(room).catch(error => console.error('resume', error))
  return room
}

const READ_REFUSAL_MS = 2000

/**
 * Asks an anchor who returns to a running broadcast, for example after a reload, whether to continue. Microphone and
 * camera stay off until then.
 */
async function confirmResuming(room: CurrentRoom): Promise<void> {
  const { devices, state } = room
  while (state.phase === 'entering')
    await new Promise(resolve => watch(() => state.phase, resolve, { once: true }))
  if (!isOpen(room))
    return
  if (!await confirm('您正在直播，是否继续？', { title: '继续直播', confirmText: '继续直播', cancelText: '结束直播', ignoresBackKey: true }))
    return leaveAndNavigate(room)
  if (isOpen(room))
    await toastIfDeviceNotOpened('麦克风', devices.setMicrophone(true))
  // Leaves the message about a refused microphone visible for a moment: the camera's would replace it.
  if (isOpen(room) && !devices.media.sound)
    await new Promise(resolve => setTimeout(resolve, READ_REFUSAL_MS))
  // Opens the camera separately: if it were refused together with the microphone, there would be no sound either.
  if (isOpen(room) && state.info?.type === ROOM_TYPE.video)
    await toastIfDeviceNotOpened('相机', devices.setCamera(true))
}

/**
 * Holds the call slot while the whole room can hear the user, so that callers get a busy signal. During a call, waits
 * until the call has ended. Clears `currentRoom` when the room has ended.
 */
function holdCallSlot(room: CurrentRoom): void {
  let callSlot: CallSlot | undefined
  const stopWatching = watch(() => [isOpen(room), room.isAnchor || room.state.ownSeat === 'taken', useUser().onLine], ([isActive, isHeardByAll]) => {
    if (isActive && isHeardByAll) {
      callSlot ??= acquireCallSlot()
    }
    else {
      callSlot?.release()
      callSlot = undefined
    }
    if (isActive)
      return
    queueMicrotask(() => stopWatching())
    if (currentRoom.value === room)
      currentRoom.value = undefined
  }, { immediate: true, flush: 'sync' })
}

const LIVE_TAB = '/pages/live/live_list'

async function leaveAndNavigate(room: CurrentRoom): Promise<void> {
  if (room.isAnchor)
    return endOwnRoom(room)
  room.leave()
  navigate('switchTab', LIVE_TAB)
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
  if (!room?.isAnchor || !isOpen(room))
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
    navigate('switchTab', LIVE_TAB)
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
    if (page.byLink && current?.isAnchor && current.id !== id && isOpen(current)) {
      toast('您正在直播')
      return void page.onReady(page.close)
    }
    stopWatching()
    const previousPage = roomPage.value
    const opened = openRoom(id, entrance)
    roomPage.value = thisPage
    room.value = opened
    // Only one page can show a live room: closes the page that showed one before.
    if (previousPage && previousPage !== thisPage)
      removePageFromStack(previousPage)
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
    if (roomPage.value !== thisPage)
      return
    roomPage.value = undefined
    room.value?.leave()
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
  if (!room?.isAnchor || !isOpen(room))
    return
  room.stopPublishing()
  await endBroadcastOnServer(room.state.info?.roomCode)
})
