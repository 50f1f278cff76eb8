import type { Infer } from '@/common/schema'
import { id, longText, number, record } from '@/common/schema'
/** A message that the user has saved as a favourite */
export const favourite = record({
  id,
  format: number,
  content: longText,
  /** JSON whose `subtitle` is the name of the saved message's author */
  extra: longText,
  createTime: number,
})
export type Favourite = Infer<typeof favourite>
