/** The application ids of the mini-programs */
export const MINI_PROGRAMS = {
  charity: '__MINI__3F8A0C7',
  wheel: '__MINI__6A4E2B0',
  sisterPlatform: '__MINI__B05F3D8',
  hotel: '__MINI__4C8D1E6',
  further: '__MINI__C7D2A95',
  idleGoods: '__MINI__E26D4B9',
  pointsMall: '__MINI__9C1E7A2',
} as const

/**
 * The union of the id literals above; `as const` keeps them literal, so a new entry extends this
 * type by itself.
 */
export type MiniProgramId = typeof MINI_PROGRAMS[keyof typeof MINI_PROGRAMS]

/**
 * The keys are plain strings, so the compiler doesn't ask for the name of a newly added id.
 */
export const MINI_PROGRAM_NAMES: Record<string, string> = {
  [MINI_PROGRAMS.charity]: 'Orvane公益',
  [MINI_PROGRAMS.wheel]: '工分大转盘',
  [MINI_PROGRAMS.sisterPlatform]: 'Quorvel',
  [MINI_PROGRAMS.hotel]: '酒店民宿',
  [MINI_PROGRAMS.further]: '更多服务',
  [MINI_PROGRAMS.idleGoods]: '闲置物品',
  [MINI_PROGRAMS.pointsMall]: '工分商城',
}
