import type { Room, RoomEnd } from './room'
import { computed, shallowRef } from 'vue'
import { usePage } from '@/frame/page'

export interface Entrance {
  /** A super user whom nobody sees */
  isHidden?: boolean
}

/** The one room that this device is in */
export const present = shallowRef<Room>()

/** Goes into a room, and out of the one before. */
export function openRoom(id: number, entrance: Entrance = {}): Room {
  throw new Error(`no room engine yet for ${id} ${entrance.isHidden}`)
}

/**
 * The life of a page that shows rooms, one after the other: the screen stays on, the step back asks first, and the
 * room is left at the latest with the page. `onEnd` may deal with an end itself by answering true; otherwise the page
 * leads on to where people go then.
 */
export function useRoomPage(_onEnd: (room: Room, end: RoomEnd) => boolean = () => false) {
  usePage()
  return {
    room: present,
    open: openRoom,
    /** What the close icon does */
    askToLeave: () => {},
  }
}

/** The room that goes on in the small window, while another page covers its own */
export const smallRoom = computed<Room | undefined>(() => undefined)
/** Leads back to the room's page. */
export function returnToRoom(): void {}
export function closeSmallRoom(): void {}
