import type { Read } from '@/common/read'
import { id, longText, number, record } from '@/common/read'
/** A message that the user saved */
export const favourite = record({
  id,
  format: number,
  content: longText,
  /** JSON text with `subtitle`, the name of who wrote it */
  extra: longText,
  createTime: number,
})
export type Favourite = Read<typeof favourite>
