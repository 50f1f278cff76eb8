import type { Id } from '@/common/ids'
import { computed, ref } from 'vue'
import { sameId } from '@/common/ids'
import { countMembers, findFirstMembers, findGroup, findMember } from '@/data/people/groups'
import { useStored } from '@/data/stored'
import { database } from '@/db/session'
import { fetchGroup } from '@/features/groups/fetchGroup'
import { tellFailure } from '@/frame/submit'
import { completeMembers } from '@/messaging/events/members'
import { whenReady } from '@/session/state'
import { useUser } from '@/store/user'
import { MANAGER } from '@/wire/group'

/** So many members stand in a profile, with the cells that add and remove. */
const FIRST = 19

/** A group as its pages show it: at once from the store, which the server's answer and its news keep right. */
export function useGroup(gid: Id) {
  const me = useUser().user!
  const { data: group, face } = useStored(['Groups'], () => findGroup(gid))
  const { data: own, face: ownFace } = useStored(['Members'], () => findMember(me.id, gid))
  const { data: known } = useStored(['Members'], async () => ({ first: await findFirstMembers(gid, FIRST), count: await countMembers(gid) }))
  /** How many members more the server counts than this device knows */
  const others = ref(0)

  /** The user isn't in it, or there is no such group. */
  const gone = computed(() => face.value !== 'loading' && group.value?.remove !== 0)
  const isOwner = computed(() => !gone.value && sameId(group.value?.uid, me.id))
  const leads = computed(() => isOwner.value || (!gone.value && own.value?.type === MANAGER))

  async function load() {
    const db = database()
    const data = await fetchGroup(gid, db)
    if (data?.memberPage)
      others.value = data.memberPage.totalElements - await countMembers(gid, db)
    if (data && others.value > 0)
      completeMembers(data, db).then(() => others.value = 0, error => console.debug('members', error))
  }
  // Opened by its address, a page may be there before the store.
  whenReady().then(load).catch(tellFailure)

  return {
    group,
    own,
    members: computed(() => known.value?.first ?? []),
    total: computed(() => (known.value?.count ?? 0) + others.value),
    isOwner,
    leads,
    gone,
    /** Whether the user leads it is known. */
    settled: computed(() => face.value !== 'loading' && ownFace.value !== 'loading'),
    /** Asks the server again: it counts members whom this device doesn't know. */
    reload: () => load().catch(tellFailure),
  }
}
