import type { Read } from '@/common/read'
import { record, scalar, text } from '@/common/read'
/** The newest package of a service that runs within the app */
export const appletInfo = record({
  version: scalar,
  appletPath: text,
})
export type AppletInfo = Read<typeof appletInfo>
