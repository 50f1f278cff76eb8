import type { LiveDevices } from './devices'
import type { Room, RoomEnd } from './room'
import type { Stay } from './stay/stay'
import type { Line } from '@/features/media/line'
import type { OpenPage } from '@/frame/stack/stack'
import { computed, inject, shallowRef, watch } from 'vue'
import { ensureOpened } from '@/features/media/attempts'
import { takeLine } from '@/features/media/line'
import { jump_url } from '@/frame/navigation'
import { confirm, toast, whileLoading } from '@/frame/overlays'
import { pageKey, usePage } from '@/frame/page'
import { back, closePage, isDrawn, navigate, pages, topPage } from '@/frame/stack/stack'
import { stayAwake } from '@/platform/awake'
import { whenClosing } from '@/platform/life'
import { askBeforeRoom } from '@/session/links/jumpLive'
import { beforeLogout } from '@/session/signOut'
import { state as session } from '@/session/state'
import { useUser } from '@/store/user'
import { ROOM } from '@/wire/live'
import { endBroadcast } from './ending'
import { stayIn } from './stay/stay'

export interface Entrance {
  /** A super user whom nobody sees */
  isHidden?: boolean
  /** Creates the anchor's devices if none were handed over, as after a reload. */
  createDevices?: () => LiveDevices
}

type Present = Stay & Pick<Room, 'quit'>

/** The one room that this device is in. It lives beside its page, so that other pages may cover that. */
export const present = shallowRef<Present>()
/** The page that shows it */
const host = shallowRef<OpenPage>()

/** What the anchor has opened for the room that is about to begin */
let prepared: LiveDevices | undefined
export const prepare = (devices: LiveDevices): void => void (prepared = devices)

const isOpen = ({ state: { phase } }: Room) => phase === 'entering' || phase === 'in'

/** Goes into a room, and out of the one before. Who is in it already stays. */
function openRoom(id: number, { isHidden, createDevices }: Entrance = {}): Present {
  const known = present.value
  if (known?.id === id && isOpen(known))
    return known
  known?.leave()
  const isPrepared = !!prepared
  const devices = prepared ?? createDevices?.()
  prepared = undefined
  const room: Present = Object.assign(stayIn(id, { isHidden, devices }), { quit: () => quit(room) })
  present.value = room
  holdLine(room)
  if (room.isAnchor && !isPrepared)
    resume(room).catch(error => console.error('resume', error))
  return room
}

const READ_REFUSAL_MS = 2000

/** An anchor who comes back to a room on air, as after a reload, isn't seen or heard before he says so. */
async function resume(room: Present): Promise<void> {
  const { devices, state } = room
  while (state.phase === 'entering')
    await new Promise(resolve => watch(() => state.phase, resolve, { once: true }))
  if (!isOpen(room))
    return
  if (!await confirm('您正在直播，是否继续？', { title: '继续直播', confirmText: '继续直播', cancelText: '结束直播', firm: true }))
    return quit(room)
  if (isOpen(room))
    await ensureOpened('麦克风', devices.setMicrophone(true))
  // The camera's refusal would hide the microphone's before the anchor has read it.
  if (isOpen(room) && !devices.media.sound)
    await new Promise(resolve => setTimeout(resolve, READ_REFUSAL_MS))
  // Not in one go: a refused camera would cost the sound.
  if (isOpen(room) && state.info?.type === ROOM.video)
    await ensureOpened('相机', devices.setCamera(true))
}

/** Whoever is heard by a whole room takes no call beside it: callers find the line busy, at the latest after a call that was there before. */
function holdLine(room: Present): void {
  let line: Line | undefined
  const unfollow = watch(() => [isOpen(room), room.isAnchor || room.state.ownSeat === 'taken', useUser().onLine], ([goesOn, isHeardByAll]) => {
    if (goesOn && isHeardByAll) {
      line ??= takeLine()
    }
    else {
      line?.release()
      line = undefined
    }
    if (goesOn)
      return
    queueMicrotask(() => unfollow())
    if (present.value === room)
      present.value = undefined
  }, { immediate: true, flush: 'sync' })
}

const LIVE_TAB = '/pages/live/live_list'

async function quit(room: Present): Promise<void> {
  if (room.isAnchor)
    return endOwnRoom(room)
  room.leave()
  navigate('switchTab', LIVE_TAB)
}

/** Ends the anchor's own room. Its figures come with the answer, and again when that got lost; without any the server ends the room when it hears no more. */
async function endOwnRoom(room: Present): Promise<void> {
  room.hush()
  const figures = await whileLoading('正在结束直播...', endBroadcast(room.state.info?.roomCode)).catch(() => undefined)
  room.end({ by: 'anchor', figures })
}

/** An anchor on air is asked before another room or call takes the place of the own one. Answers whether there is nothing to keep. */
export async function mayLeaveRoom(): Promise<boolean> {
  const room = present.value
  if (!room?.isAnchor || !isOpen(room))
    return true
  if (!await confirm('您正在直播，离开后直播将结束', { title: '关播提示', confirmText: '结束直播' }))
    return false
  await endOwnRoom(room)
  return true
}

askBeforeRoom(mayLeaveRoom)

const READ_MS: Partial<Record<RoomEnd['by'], number>> = { kickedOut: 1000, shielding: 500, failure: 500, elsewhere: 500 }

/** Where people go when a room is over for them */
function leadOn({ id, isAnchor, state: { info } }: Present, end: RoomEnd): void {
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
  else if (end.by === 'over' || end.by in READ_MS) {
    navigate('switchTab', LIVE_TAB)
  }
}

/**
 * The life of a page that shows rooms, one after the other: the screen stays on, the step back asks first, and the
 * room is left at the latest with the page. `onEnd` may deal with an end itself by answering true; otherwise the page
 * leads on to where people go then.
 */
export function useRoomPage(onEnd: (room: Room, end: RoomEnd) => boolean = () => false) {
  const page = usePage()
  const own = inject(pageKey)!
  const room = shallowRef<Present>()
  let unfollow = () => {}

  function ended(opened: Present) {
    const { end } = opened.state
    if (!end || host.value !== own || onEnd(opened, end))
      return
    const isTop = page.isTop()
    if (end.by === 'dismissed' && !isTop)
      toast('主播已经下播啦')
    // Nobody comes back to a room that is no more, but it isn't pulled away from under an open sheet, and its anchor finds his figures.
    if (!isTop && (end.by === 'user' || !(isDrawn(own) || opened.isAnchor)))
      return closePage(own)
    page.after(READ_MS[end.by] ?? 0, async () => {
      if (await page.untilTop() && room.value === opened)
        leadOn(opened, end)
    })
  }

  function open(id: number, entrance?: Entrance): Room | undefined {
    const current = present.value
    // A typed address must not end the broadcast of an anchor, who is asked everywhere else.
    if (page.byLink && current?.isAnchor && current.id !== id && isOpen(current)) {
      toast('您正在直播')
      return void page.onReady(page.close)
    }
    unfollow()
    const former = host.value
    const opened = openRoom(id, entrance)
    host.value = own
    room.value = opened
    // The same room on a page further down would be a second window into it.
    if (former && former !== own)
      closePage(former)
    unfollow = watch(() => opened.state.phase, () => !isOpen(opened) && room.value === opened && ended(opened))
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
      await opened.quit()
  }

  page.onBack(() => {
    if (!room.value || !isOpen(room.value))
      return true
    askToLeave()
    return false
  })
  const letSleep = stayAwake()
  page.onUnload(() => {
    unfollow()
    letSleep()
    if (host.value !== own)
      return
    host.value = undefined
    room.value?.leave()
  })

  return { room, open, askToLeave }
}

/** Pages that show the room themselves, or whose buttons it would cover */
const WITHOUT_WINDOW = new Set(['pages/share/live', 'pages/rtc/index', 'pages/rtc/group', 'pages/livekit/metting', 'pages/livekit/playing'])

/** The room that goes on in the small window, while another page covers its own */
export const smallRoom = computed<Room | undefined>(() => {
  const room = present.value
  const isCovered = room && host.value && pages.includes(host.value) && !isDrawn(host.value)
  return isCovered && !room.isAnchor && !WITHOUT_WINDOW.has(topPage()?.route.path ?? '') ? room : undefined
})

/** Leads back to the room's page. */
export function returnToRoom(): void {
  if (host.value)
    back(pages.length - 1 - pages.indexOf(host.value))
}

export const closeSmallRoom = (): void => smallRoom.value && present.value?.leave()

// Who reloads the page has left; an anchor may come back to his room for a while.
whenClosing(() => present.value && !present.value.isAnchor && present.value.leave())
watch(() => session.phase, phase => phase === 'out' && present.value?.leave())
// Later the server wouldn't take it from him: the room would stay on air without its anchor.
beforeLogout(async () => {
  const room = present.value
  if (!room?.isAnchor || !isOpen(room))
    return
  room.hush()
  await endBroadcast(room.state.info?.roomCode)
})
