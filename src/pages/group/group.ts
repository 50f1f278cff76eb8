import type { Id } from '@/common/ids'
import { computed, ref } from 'vue'
import { sameId } from '@/common/ids'
import { useLiveQuery } from '@/data/liveQuery'
import { countMembers, findGroup, findMember, findMembersOwnerFirst } from '@/data/people/groups'
import { database } from '@/db/currentDatabase'
import { fetchAndStoreGroup } from '@/features/groups/fetchAndStoreGroup'
import { ensureErrorShown } from '@/frame/submit'
import { loadAllGroupMembers } from '@/messaging/events/members'
import { waitUntilSessionReady } from '@/session/sessionState'
import { useUser } from '@/store/user'
import { MANAGER } from '@/wire/group'

/** At most this many members are returned, as many as the page with the group's details displays. */
const PREVIEW_MEMBERS = 19

/**
 * The data of a group for its pages: read from the local database, updated when it changes, and refreshed from the
 * server
 */
export function useGroup(gid: Id) {
  const me = useUser().user!
  const { data: group, loadState } = useLiveQuery(['Groups'], () => findGroup(gid))
  const { data: ownMembership, loadState: ownLoadState } = useLiveQuery(['Members'], () => findMember(me.id, gid))
  const { data: storedMembers } = useLiveQuery(['Members'], async () => ({ first: await findMembersOwnerFirst(gid, PREVIEW_MEMBERS), count: await countMembers(gid) }))
  /** How many of the group's members are not yet in the local database */
  const missingCount = ref(0)

  /** Whether the user isn't a member, or the group doesn't exist */
  const isGone = computed(() => loadState.value !== 'loading' && group.value?.remove !== 0)
  const isOwner = computed(() => !isGone.value && sameId(group.value?.uid, me.id))
  const isManaging = computed(() => isOwner.value || (!isGone.value && ownMembership.value?.type === MANAGER))

  async function load() {
    const db = database()
    const data = await fetchAndStoreGroup(gid, db)
    if (data?.memberPage)
      missingCount.value = data.memberPage.totalElements - await countMembers(gid, db)
    if (data && missingCount.value > 0)
      loadAllGroupMembers(data, db).then(() => missingCount.value = 0, error => console.debug('members', error))
  }
  // Waits for the database, because a page opened by its address may load earlier.
  waitUntilSessionReady().then(load).catch(ensureErrorShown)

  return {
    group,
    ownMembership,
    /** Only the first members, starting with the owner, for a preview; `total` counts all. */
    members: computed(() => storedMembers.value?.first ?? []),
    total: computed(() => (storedMembers.value?.count ?? 0) + missingCount.value),
    isOwner,
    isManaging,
    isGone,
    /** Whether it is known if the user owns or manages the group */
    isRoleLoaded: computed(() => loadState.value !== 'loading' && ownLoadState.value !== 'loading'),
    /** Fetches the group again, including members missing in the local database. */
    reload: () => load().catch(ensureErrorShown),
  }
}
