import type { Id } from '@/common/ids'
import { computed, ref } from 'vue'
import { getOwnGroup } from '@/api/group'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { loseGroup } from '@/data/people/forgetGroup'
import { countMembers, findFirstMembers, findGroup, findMember, joinGroupMember, refreshGroup, setMemberType } from '@/data/people/groups'
import { useStored } from '@/data/stored'
import { database } from '@/db/session'
import { tellFailure } from '@/frame/submit'
import { completeMembers } from '@/messaging/members'
import { whenReady } from '@/session/state'
import { useUser } from '@/store/user'

export const MEMBER = 0
export const OWNER = 1
export const MANAGER = 2
export const MOST_MANAGERS = 30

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

  /** The user's own row is there even if the first page of members lacks it. */
  async function keepOwnRank(rank: typeof MEMBER | typeof OWNER | typeof MANAGER, db: ReturnType<typeof database>) {
    const row = await findMember(me.id, gid, db)
    if (!row)
      await joinGroupMember([{ groupId: Number(gid), uid: me.id, name: me.name, type: rank, createtime: serverNow() }], gid, db)
    else if (row.type !== rank)
      await setMemberType(me.id, gid, rank, db)
  }

  async function load() {
    const db = database()
    const { data } = await getOwnGroup(gid)
    if (!data)
      return loseGroup(gid, db)
    await refreshGroup(data, db)
    const manages = data.manageList?.some(({ uid }) => sameId(uid, me.id))
    await keepOwnRank(sameId(data.uid, me.id) ? OWNER : manages ? MANAGER : MEMBER, db)
    if (data.memberPage)
      others.value = data.memberPage.totalElements - await countMembers(gid, db)
    if (others.value > 0)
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
