import type { RelationCount } from '@/wire/dynamics'
import { userAnchorRelationRelationCount } from '@/api/dynamics'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

/** How many people the user follows and is followed by, as last counted: so it stands also without a connection. */
export const knownRelations = (): RelationCount =>
  getItem(`${useUser().user?.id ?? 0}_RELATIONS`) ?? { mutualFollowCount: 0, followCount: 0, fansCount: 0 }

export async function countRelations(): Promise<RelationCount> {
  const { data } = await userAnchorRelationRelationCount()
  const { user } = useUser()
  if (user)
    setItem(`${user.id}_RELATIONS`, data)
  return data
}
