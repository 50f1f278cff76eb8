import type { Infer } from '@/common/schema'
import { record, scalar, text } from '@/common/schema'
/** The latest package of a mini-program: its version, and where to download it */
export const appletInfo = record({
  version: scalar,
  appletPath: text,
})
export type AppletInfo = Infer<typeof appletInfo>
