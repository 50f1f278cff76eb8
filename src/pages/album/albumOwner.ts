import type { UserRecord } from '@/wire/account'
import { computed, shallowRef, watch } from 'vue'
import { FindUserById } from '@/api/friend'
import { sameId } from '@/common/ids'
import { useLiveQuery } from '@/data/liveQuery'
import { findUser } from '@/data/people/users'
import { useUser } from '@/store/user'

/**
 * Returns the person whose moments a page shows, by default the signed-in user, and whether it is the signed-in user.
 * Friends are read from the local database, other people are requested from the server.
 */
export function useAlbumOwner(uid?: number) {
  const user = useUser()
  const id = uid ?? user.user!.id
  const isOwn = sameId(id, user.user!.id)
  const stranger = shallowRef<UserRecord>()
  const { data: storedUser, loadState } = useLiveQuery(['Users'], db => findUser(id, db))
  watch(loadState, async (now) => {
    if (now === 'empty' && !isOwn)
      stranger.value = (await FindUserById(id, false)).data
  })
  const member = computed(() => {
    const { name = '', motto = '' } = (isOwn ? user.user : storedUser.value ?? stranger.value) ?? {}
    return { id, name: (!isOwn && storedUser.value?.alias) || name, motto }
  })
  return { member, isOwn }
}
