import type { Id } from '@/common/ids'
import type { Read } from '@/common/read'
import { id, name, record } from '@/common/read'

/** Whom a complaint is about: a user, a group, a merchant, or a live room by its anchor */
export type ComplaintGoal = 0 | 1 | 2 | 3

/** A reason to choose */
export const complaintType = record({
  id,
  name,
})
export type ComplaintType = Read<typeof complaintType>

export interface Complaint {
  fid: Id
  typeId: Id
  goal: ComplaintGoal
  /** The addresses of the uploaded pictures, "/bucket/name" */
  img: string[]
  content: string
}
