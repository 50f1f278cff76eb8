import type { Id } from '@/common/ids'
import type { Infer } from '@/common/schema'
import { id, name, record } from '@/common/schema'

export const COMPLAINT_LIMITS = { text: 200, pictures: 9 } as const

/** What a complaint is about: 0 user, 1 group, 2 merchant, 3 live room */
export type ComplaintGoal = 0 | 1 | 2 | 3

/** A reason for a complaint, from which the user chooses */
export const complaintType = record({
  id,
  name,
})
export type ComplaintType = Infer<typeof complaintType>

export interface Complaint {
  fid: Id
  typeId: Id
  goal: ComplaintGoal
  /** Paths of the pictures uploaded with the complaint, such as "/bucket/name" */
  img: string[]
  content: string
}
