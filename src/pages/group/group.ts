import type { Id } from '@/common/ids'
import { computed, ref } from 'vue'
import { sameId } from '@/common/ids'
import { useLiveQuery } from '@/data/liveQuery'
import { countMembers, findFirstMembers, findGroup, findMember } from '@/data/people/groups'
import { database } from '@/db/currentDatabase'
import { fetchGroup } from '@/features/groups/fetchGroup'
import { showFailure } from '@/frame/submit'
import { loadRemainingMembers } from '@/messaging/events/members'
import { waitUntilReady } from '@/session/sessionState'
import { useUser } from '@/store/user'
import { MANAGER } from '@/wire/group'

/** Number of members on the group's page, next to the cells that add and remove members */
const PREVIEW_MEMBERS = 19

/** The data of a group page: displayed from the local database, and refreshed from the server. */
export function useGroup(gid: Id) {
  const me = useUser().user!
  const { data: group, loadState } = useLiveQuery(['Groups'], () => findGroup(gid))
  const { data: own, loadState: ownLoadState } = useLiveQuery(['Members'], () => findMember(me.id, gid))
  const { data: storedMembers } = useLiveQuery(['Members'], async () => ({ first: await findFirstMembers(gid, PREVIEW_MEMBERS), count: await countMembers(gid) }))
  /** Number of members that are missing in the local database */
  const missingCount = ref(0)

  /** Whether the user isn't a member, or the group doesn't exist */
  const isGone = computed(() => loadState.value !== 'loading' && group.value?.remove !== 0)
  const isOwner = computed(() => !isGone.value && sameId(group.value?.uid, me.id))
  const isManaging = computed(() => isOwner.value || (!isGone.value && own.value?.type === MANAGER))

  async function load() {
    const db = database()
    const data = await fetchGroup(gid, db)
    if (data?.memberPage)
      missingCount.value = data.memberPage.totalElements - await countMembers(gid, db)
    if (data && missingCount.value > 0)
      loadRemainingMembers(data, db).then(() => missingCount.value = 0, error => console.debug('members', error))
  }
  // A page opened by its address may load before the database is ready.
  waitUntilReady().then(load).catch(showFailure)

  return {
    group,
    own,
    members: computed(() => storedMembers.value?.first ?? []),
    total: computed(() => (storedMembers.value?.count ?? 0) + missingCount.value),
    isOwner,
    isManaging,
    isGone,
    /** Whether the user's role in the group is loaded */
    isRoleLoaded: computed(() => loadState.value !== 'loading' && ownLoadState.value !== 'loading'),
    /** Fetches the group again, including members missing in the local database. */
    reload: () => load().catch(showFailure),
  }
}
