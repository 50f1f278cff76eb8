import type { InjectionKey, ShallowRef, WritableComputedRef } from 'vue'
import type { Room, RoomSeat, UserCard } from '@/features/live/room'
import { computed, inject, provide, shallowReactive, shallowRef, watch } from 'vue'
import { sameId } from '@/common/ids'
import { jump_url } from '@/frame/navigation'
import { tellFailure } from '@/frame/submit'
import { useUser } from '@/store/user'

/** What can lie over a room, one at a time, and whom or what it is about */
interface Sheets {
  gifts: void
  audience: void
  more: void
  managers: void
  beauty: void
  direction: void
  /** Only fans get a seat. */
  fan: void
  /** Applications and invitations */
  seats: 'applications' | 'invitations'
  /** Somebody on a seat */
  seat: RoomSeat & { isFollowed: boolean }
  person: UserCard
  /** What managers may do with somebody */
  manage: UserCard
}
type Sheet = keyof Sheets

type Context = ReturnType<typeof createContext>
const contextKey: InjectionKey<Context> = Symbol('room')

function createContext(room: Room) {
  const view = shallowReactive({ isClear: false })
  const sheet = shallowRef<{ name: Sheet, about?: Sheets[Sheet] }>()

  function open<Name extends Sheet>(...[name, about]: Sheets[Name] extends void ? [Name] : [Name, Sheets[Name]]): void {
    sheet.value = { name, about }
  }

  /** Lets a refusal end where it was said. */
  const attempt = (work: Promise<unknown>) => work.catch(tellFailure)

  let asked = 0
  watch(sheet, () => asked++, { flush: 'sync' })
  /** What is about somebody comes with an answer: not over what the user has opened, tapped or closed meanwhile. */
  async function openAbout<Name extends 'person' | 'seat'>(name: Name, userId: number, about: (card: UserCard) => Sheets[Name]): Promise<void> {
    const own = ++asked
    const card = await room.card(userId)
    if (own === asked)
      sheet.value = { name, about: about(card) }
  }

  async function showPerson(userId: number): Promise<void> {
    if (!sameId(userId, useUser().user?.id))
      await openAbout('person', userId, card => card)
  }

  /** Whoever sits there finds the own microphone, who keeps order what can be done, everybody else the card. */
  async function showSeat(seat: RoomSeat): Promise<void> {
    if (sameId(seat.userId, useUser().user?.id))
      open('more')
    else if (room.isAnchor || room.state.isManager)
      await openAbout('seat', seat.userId, ({ follow }) => ({ ...seat, isFollowed: follow }))
    else
      await showPerson(seat.userId)
  }

  return {
    room,
    view,
    sheet,
    open,
    attempt,
    showPerson: (userId: number) => attempt(showPerson(userId)),
    showSeat: (seat: RoomSeat) => attempt(showSeat(seat)),
    askForSeat: () => attempt(room.apply().then(answer => answer === 'follow' && open('fan'))),
    share: () => jump_url('/pages/share/live', { audience: room.state.figures.total, id: room.id }, 'navigateTo', room.state.info),
  }
}

export function provideRoom(room: Room): Context {
  const context = createContext(room)
  provide(contextKey, context)
  return context
}

/** The room whose parts these are: `room` itself, and what its screen does */
export const useRoom = (): Context => inject(contextKey)!

/** A sheet over the room: whether it is open, and what it is about. It keeps that while it moves away. */
export function useSheet<Name extends Sheet>(name: Name): { show: WritableComputedRef<boolean>, about: Readonly<ShallowRef<Sheets[Name] | undefined>> } {
  const { sheet } = useRoom()
  const about = shallowRef<Sheets[Name]>()
  watch(sheet, now => now?.name === name && (about.value = now.about as Sheets[Name]), { immediate: true, flush: 'sync' })
  const show = computed({
    get: () => sheet.value?.name === name,
    set: (isShown) => {
      if (!isShown && sheet.value?.name === name)
        sheet.value = undefined
    },
  })
  return { show, about }
}
