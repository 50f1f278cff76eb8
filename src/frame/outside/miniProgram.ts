import type { MiniProgramId } from '@/common/miniPrograms'
import { jump_url } from '../navigation'

export { MINI_PROGRAMS, type MiniProgramId } from '@/common/miniPrograms'

/** Opens a service at one of its own pages; at its home page without a path. */
export function get_miniProgram(id: MiniProgramId, path = ''): void {
  jump_url('/pages/mini_program/index', { id, path })
}
