import type { Read } from '@/common/read'
import { name, record, text } from '@/common/read'
/** A place elsewhere where the app's makers can be followed */
export const followedPlace = record({
  name,
  iconImg: text,
  qrImg: text,
})
export type FollowedPlace = Read<typeof followedPlace>
