import type { Infer } from '@/common/schema'
import { id, longText, number, record } from '@/common/schema'
/** A saved message */
export const favourite = record({
  id,
  format: number,
  content: longText,
  /** JSON with the author's name as `subtitle` */
  extra: longText,
  createTime: number,
})
export type Favourite = Infer<typeof favourite>
