import type { Packet, Waiting } from '../world/messages'
import type { Session } from '../world/sessions'
import { findWaiting, waiting, waitingFor } from '../world/messages'

type Device = Pick<Session, 'userId' | 'kind'>

/** Somebody who has only registered has a phone in the hand. */
const keyOf = ({ userId, kind }: Device) => ({ receiver: userId, device: kind === 'desktop' ? 'desktop' : 'phone' }) as const

export function keep(device: Device, packet: Packet): void {
  waiting.add({ ...keyOf(device), packet })
}

/** What a device hasn't confirmed, oldest first */
export const queueOf = (device: Device): Readonly<Waiting>[] => waitingFor(keyOf(device))

export function confirm(device: Device, action: string, id: number): void {
  findWaiting(keyOf(device), action, id).forEach(({ id }) => waiting.remove(id))
}

/** Confirms the queue up to one of its places. */
export function confirmUntil(device: Device, last: number): void {
  queueOf(device).filter(({ id }) => id <= last).forEach(({ id }) => waiting.remove(id))
}
