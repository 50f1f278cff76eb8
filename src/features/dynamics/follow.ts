import type { Id } from '@/common/ids'
import { userAnchorRelationAddUserAnchor, userAnchorRelationDelUserAnchor } from '@/api/dynamics'
import { raise } from '@/frame/news'

declare module '@/frame/news' {
  interface News {
    /** The signed-in user has begun to follow this one, or ceased to. */
    eachOther: number
  }
}

export async function setFollowed(uid: Id, followed: boolean): Promise<void> {
  await (followed ? userAnchorRelationAddUserAnchor : userAnchorRelationDelUserAnchor)(uid)
  raise('eachOther', Number(uid))
}
