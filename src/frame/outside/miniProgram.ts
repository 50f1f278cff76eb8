import type { MiniProgramId } from '@/common/miniPrograms'
import { jump_url } from '../navigation'

export { MINI_PROGRAMS, type MiniProgramId } from '@/common/miniPrograms'

/** Opens a mini-program at the given path, or at its home page if `path` is empty. */
export function get_miniProgram(id: MiniProgramId, path = ''): void {
  jump_url('/pages/mini_program/index', { id, path })
}
