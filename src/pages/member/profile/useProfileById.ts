import type { Id } from '@/common/ids'
import type { UserProfile } from '@/wire/user'
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { userNewUserInfo } from '@/api/user'
import { sameId } from '@/common/ids'
import { useLiveQuery } from '@/data/liveQuery'
import { mergeQueuedRuns } from '@/data/mergeQueuedRuns'
import { editUserNameMotto, findUser, getMomentByUser, isFriend } from '@/data/people/users'
import { onAppEvent } from '@/frame/appEvents'
import { useUser } from '@/store/user'

export type PartialProfile = Pick<UserProfile, 'id' | 'name'> & Partial<UserProfile>

/**
 * The profile of any user, by id. Displays what is stored on the device, then loads the current data, and again after
 * each change.
 */
export function useProfileById(uid: Id) {
  const profile = shallowRef<PartialProfile>()
  const failed = ref(false)
  let isDisposed = false
  onScopeDispose(() => isDisposed = true)

  const me = useUser().user
  if (me && sameId(uid, me.id)) {
    const { id, name, isVip = false, userBoundType, imGrade, gyDonateAmount } = me
    profile.value = { id, name, isVip, userBoundType, imGrade, gyDonateAmount }
  }

  const { data: stored } = useLiveQuery(['Users', 'Friends', 'Boths'], async (): Promise<PartialProfile | null> => {
    const [person, befriended] = await Promise.all([findUser(uid), isFriend(uid)])
    return person ? { id: person.id, name: person.name, alias: person.alias, motto: person.motto, isFriend: befriended } : null
  })

  const load = mergeQueuedRuns(async () => {
    failed.value = false
    try {
      const { data } = await userNewUserInfo(uid)
      if (isDisposed)
        return
      profile.value = data
      if (stored.value && data.name !== stored.value.name)
        await editUserNameMotto(uid, data)
    }
    catch {
      failed.value = true
    }
  })

  watch(stored, (now, before) => {
    if (before === undefined) {
      profile.value ??= now ?? undefined
    }
    else if (JSON.stringify(now) !== JSON.stringify(before)) {
      // The stored data has changed, for example the remark: displays it at once and loads the rest from the server.
      profile.value = profile.value && { ...profile.value, ...now }
      load()
    }
  })
  load()
  // Loads the profile again when the user hides posts from this person, or hides this person's posts, because the
  // server's response depends on that.
  const { data: rules } = useLiveQuery(['MomentPermision'], () => getMomentByUser(uid))
  watch(rules, (_, before) => before && load())
  onAppEvent('get_userInfo', id => sameId(id, uid) && load())
  onAppEvent('eachOther', id => sameId(id, uid) && load())

  return { profile, failed, load }
}
