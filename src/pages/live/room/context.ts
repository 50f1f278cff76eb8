import type { InjectionKey, ShallowRef, WritableComputedRef } from 'vue'
import type { Room, RoomSeat, UserCard } from '@/features/live/room'
import { computed, inject, provide, shallowReactive, shallowRef, watch } from 'vue'
import { sameId } from '@/common/ids'
import { jump_url } from '@/frame/navigation'
import { ensureErrorShown } from '@/frame/submit'
import { useUser } from '@/store/user'

/** The sheets of a live room, with the data that each needs. Only one is open at a time. */
interface Sheets {
  gifts: void
  audience: void
  more: void
  managers: void
  beauty: void
  direction: void
  /** Asks the user to follow the anchor, because only fans can get a seat */
  fan: void
  /** Applications for a seat, and invitations to one */
  seats: 'applications' | 'invitations'
  /** What the anchor and managers can do with a guest on a seat */
  seat: RoomSeat & { isFollowed: boolean }
  person: UserCard
  /** What managers can do with a viewer */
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

  /** Shows an error to the user instead of throwing it. */
  const withErrorToast = (work: Promise<unknown>) => work.catch(ensureErrorShown)

  let openCount = 0
  watch(sheet, () => openCount++, { flush: 'sync' })
  /**
   * Loads the details of the user with this id, then opens a sheet about that user, unless another sheet was opened or
   * closed in the meantime.
   */
  async function openWithCard<Name extends 'person' | 'seat'>(name: Name, userId: number, about: (card: UserCard) => Sheets[Name]): Promise<void> {
    const openingId = ++openCount
    const card = await room.fetchUserCard(userId)
    if (openingId === openCount)
      sheet.value = { name, about: about(card) }
  }

  async function showPerson(userId: number): Promise<void> {
    if (!sameId(userId, useUser().user?.id))
      await openWithCard('person', userId, card => card)
  }

  /**
   * A tap on a seat opens the microphone settings for the user's own seat, the seat's actions for managers, and the
   * user's card for everybody else.
   */
  async function showSeat(seat: RoomSeat): Promise<void> {
    if (sameId(seat.userId, useUser().user?.id))
      open('more')
    else if (room.isAnchor || room.state.isManager)
      await openWithCard('seat', seat.userId, ({ follow }) => ({ ...seat, isFollowed: follow }))
    else
      await showPerson(seat.userId)
  }

  return {
    room,
    view,
    sheet,
    open,
    withErrorToast,
    showPerson: (userId: number) => withErrorToast(showPerson(userId)),
    showSeat: (seat: RoomSeat) => withErrorToast(showSeat(seat)),
    askForSeat: () => withErrorToast(room.applyForSeat().then(answer => answer === 'follow' && open('fan'))),
    share: () => jump_url('/pages/share/live', { audience: room.state.figures.total, id: room.id }, 'navigateTo', room.state.info),
  }
}

export function provideRoomContext(room: Room): Context {
  const context = createContext(room)
  provide(contextKey, context)
  return context
}

/** Returns the live room that contains this component, and the actions of its screen. */
export const useRoomContext = (): Context => inject(contextKey)!

/**
 * Returns whether a sheet is open, and its data. Setting `show` to false closes the sheet; `open` of the room's context
 * opens it. The data remains while the sheet closes, so that its content doesn't vanish during the animation.
 */
export function useNamedSheetState<Name extends Sheet>(name: Name): { show: WritableComputedRef<boolean>, about: Readonly<ShallowRef<Sheets[Name] | undefined>> } {
  const { sheet } = useRoomContext()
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
