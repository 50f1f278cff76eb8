import type { Infer } from '@/common/schema'
import { name, record, text } from '@/common/schema'
/** An account of the app's makers on a social network */
export const socialAccount = record({
  name,
  iconImg: text,
  qrImg: text,
})
export type SocialAccount = Infer<typeof socialAccount>
