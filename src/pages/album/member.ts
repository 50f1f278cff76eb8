/*
 * Provides the name and motto of the person whose moments are shown as a computed value, which
 * updates when the database or the server answers. The server is asked only after the local search
 * has come back empty.
 */
import type { UserRecord } from '@/wire/account'
import { computed, shallowRef, watch } from 'vue'
import { FindUserById } from '@/api/friend'
import { sameId } from '@/common/ids'
import { findUser } from '@/data/people/users'
import { useStored } from '@/data/stored'
import { useUser } from '@/store/user'

/** Whose moments a page shows. Friends are known here; others are asked for. */
export function useMember(uid?: number) {
  const user = useUser()
  const id = uid ?? user.user!.id
  const own = sameId(id, user.user!.id)
  const stranger = shallowRef<UserRecord>()
  const { data: known, face } = useStored(['Users'], db => findUser(id, db))
  watch(face, async (now) => {
    if (now === 'empty' && !own)
      stranger.value = (await FindUserById(id, false)).data
  })
  const member = computed(() => {
    const { name = '', motto = '' } = (own ? user.user : known.value ?? stranger.value) ?? {}
    // A stored alias goes before the name, but never for the signed-in user; an empty alias falls
    // back to the name. Until something is loaded, name and motto are empty.
    return { id, name: (!own && known.value?.alias) || name, motto }
  })
  return { member, own }
}
