import type { Id } from '@/common/ids'
import { userAnchorRelationAddUserAnchor, userAnchorRelationDelUserAnchor } from '@/api/dynamics'
import { emitAppEvent } from '@/frame/appEvents'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The user has followed or unfollowed the user with this id. */
    eachOther: number
  }
}

export async function setUserFollowed(uid: Id, followed: boolean): Promise<void> {
  await (followed ? userAnchorRelationAddUserAnchor : userAnchorRelationDelUserAnchor)(uid)
  emitAppEvent('eachOther', Number(uid))
}
