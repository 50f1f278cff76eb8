import type { UserRecord } from '@/wire/account'
import { computed, shallowRef, watch } from 'vue'
import { FindUserById } from '@/api/friend'
import { sameId } from '@/common/ids'
import { useLiveQuery } from '@/data/liveQuery'
import { findUser } from '@/data/people/users'
import { useUser } from '@/store/user'

/** The person whose moments a page shows. Friends are stored on this device; others are requested. */
export function useAlbumOwner(uid?: number) {
  const user = useUser()
  const id = uid ?? user.user!.id
  const own = sameId(id, user.user!.id)
  const stranger = shallowRef<UserRecord>()
  const { data: known, loadState } = useLiveQuery(['Users'], db => findUser(id, db))
  watch(loadState, async (now) => {
    if (now === 'empty' && !own)
      stranger.value = (await FindUserById(id, false)).data
  })
  const member = computed(() => {
    const { name = '', motto = '' } = (own ? user.user : known.value ?? stranger.value) ?? {}
    return { id, name: (!own && known.value?.alias) || name, motto }
  })
  return { member, own }
}
