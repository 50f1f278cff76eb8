/*
 * Builds one profile from three sources: the signed-in user's store, the tables on the device and
 * the server. The local ones fill the gap until `load` replaces the whole object with the server's
 * response. Changes in the watched tables and two news events then call `load` again.
 */
import type { Id } from '@/common/ids'
import type { UserProfile } from '@/wire/user'
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { userNewUserInfo } from '@/api/user'
import { sameId } from '@/common/ids'
import { editUserNameMotto, findUser, getMomentByUser, isFriend } from '@/data/people/users'
import { shareRuns } from '@/data/shareRuns'
import { useStored } from '@/data/stored'
import { onNews } from '@/frame/news'
import { useUser } from '@/store/user'

export type KnownProfile = Pick<UserProfile, 'id' | 'name'> & Partial<UserProfile>

/** A user's profile: at once what the device knows of them, then what the server says, and each change. */
export function useProfile(uid: Id) {
  // A shallow ref reacts to a new object, not to a changed field, so updates have to assign
  // `value`.
  const profile = shallowRef<KnownProfile>()
  const failed = ref(false)
  let ended = false
  onScopeDispose(() => ended = true)

  const me = useUser().user
  if (me && sameId(uid, me.id)) {
    const { id, name, isVip = false, userBoundType, imGrade, gyDonateAmount } = me
    profile.value = { id, name, isVip, userBoundType, imGrade, gyDonateAmount }
  }

  const { data: known } = useStored(['Users', 'Friends', 'Boths'], async (): Promise<KnownProfile | null> => {
    // `null` says that the device doesn't know this person. The watch below takes `undefined` for
    // a query without a result so far.
    const [person, befriended] = await Promise.all([findUser(uid), isFriend(uid)])
    return person ? { id: person.id, name: person.name, alias: person.alias, motto: person.motto, isFriend: befriended } : null
  })

  const load = shareRuns(async () => {
    failed.value = false
    try {
      const { data } = await userNewUserInfo(uid)
      // A response that arrives after the scope has ended changes neither the profile nor the
      // device.
      if (ended)
        return
      profile.value = data
      if (known.value && data.name !== known.value.name)
        await editUserNameMotto(uid, data)
    }
    catch {
      failed.value = true
    }
  })

  // The first result only fills an empty profile, so a slow query can't overwrite what the server
  // has already sent. Later results are compared as JSON, because each run of the query builds a
  // new object.
  watch(known, (now, before) => {
    if (before === undefined) {
      profile.value ??= now ?? undefined
    }
    else if (JSON.stringify(now) !== JSON.stringify(before)) {
      // A new remark stands at once; the server says the rest.
      profile.value = profile.value && { ...profile.value, ...now }
      load()
    }
  })
  load()
  // Whom the user doesn't want to see any more posts nothing here.
  const { data: rules } = useStored(['MomentPermision'], () => getMomentByUser(uid))
  // The first result has no predecessor and is skipped, since `load` has already been called
  // above.
  watch(rules, (_, before) => before && load())
  onNews('get_userInfo', id => sameId(id, uid) && load())
  onNews('eachOther', id => sameId(id, uid) && load())

  return { profile, failed, load }
}
