import type { RelationCount } from '@/wire/dynamics'
import { userAnchorRelationRelationCount } from '@/api/dynamics'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

/** How many followers the user has and how many people they follow, as loaded last; available offline */
export const savedOwnFollowCounts = (): RelationCount =>
  getItem(`${useUser().user?.id ?? 0}_RELATIONS`) ?? { mutualFollowCount: 0, followCount: 0, fansCount: 0 }

export async function fetchAndSaveFollowCounts(): Promise<RelationCount> {
  const { data } = await userAnchorRelationRelationCount()
  const { user } = useUser()
  if (user)
    setItem(`${user.id}_RELATIONS`, data)
  return data
}
