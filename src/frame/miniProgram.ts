import { jump_url } from './navigation'

/** The services that run as programs of their own, by application id */
export const MINI_PROGRAMS = {
  charity: '__MINI__3F8A0C7',
  pointsMall: '__MINI__9C1E7A2',
  hotel: '__MINI__4C8D1E6',
  idleGoods: '__MINI__E26D4B9',
} as const

export type MiniProgramId = typeof MINI_PROGRAMS[keyof typeof MINI_PROGRAMS]

/** Opens a service at one of its own pages; at its home page without a path. */
export function get_miniProgram(id: MiniProgramId, path = ''): void {
  jump_url('/pages/mini_program/index', { id, path })
}
