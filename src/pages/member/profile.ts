import type { UserProfile } from '@/api/user'
import type { Id } from '@/common/ids'
import { onScopeDispose, ref, shallowRef } from 'vue'
import { userNewUserInfo } from '@/api/user'
import { sameId } from '@/common/ids'
import { shareRuns } from '@/data/shareRuns'
import { findUser, isFriend } from '@/data/users'
import { onNews } from '@/frame/news'
import { whenReady } from '@/session/state'
import { useUser } from '@/store/user'

declare module '@/frame/news' {
  interface News {
    /** What the server says of this user has changed by something that the signed-in one did. */
    get_userInfo: number
  }
}

export type KnownProfile = Pick<UserProfile, 'id' | 'name'> & Partial<UserProfile>

/** A user's profile: at once what the device knows of them, then what the server says, and each change. */
export function useProfile(uid: Id) {
  const profile = shallowRef<KnownProfile>()
  const failed = ref(false)
  let ended = false
  onScopeDispose(() => ended = true)

  async function remember() {
    const me = useUser().user
    if (sameId(uid, me?.id)) {
      profile.value = { id: me!.id, name: me!.name, isVip: !!me!.isVip }
      return
    }
    await whenReady()
    const [known, befriended] = await Promise.all([findUser(uid), isFriend(uid)])
    if (known && !profile.value)
      profile.value = { id: known.id, name: known.name, alias: known.alias ?? '', motto: known.motto ?? '', isFriend: befriended }
  }

  const load = shareRuns(async () => {
    failed.value = false
    try {
      const { data } = await userNewUserInfo(uid)
      if (!ended)
        profile.value = data
    }
    catch {
      failed.value = true
    }
  })

  remember().catch(error => console.debug('profile', error))
  load()
  for (const change of ['get_userInfo', 'refreshUser', 'RefreshBook'] as const)
    onNews(change, id => sameId(id, uid) && load())

  return { profile, failed, load }
}
