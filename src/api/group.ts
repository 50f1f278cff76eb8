import type { Id } from '@/common/ids'
import type { GroupInfo, GroupMember, MemberQuery } from '@/wire/group'
import { sameId } from '@/common/ids'
import { id, list } from '@/common/schema'
import { useUser } from '@/store/user'
import { groupInfo, groupLimit, groupMember, memberPage } from '@/wire/group'
import { getDataSecond } from './account'
import { ajax, checkRecordMissing } from './client'
import { findCreatedRecordIn, forgetAttemptsAfterDeletion } from './writes/pendingWrites'

/** Fetches a group. Returns no data if it doesn't exist or the user isn't a member. */
export const getGroupInfo = (groupId: Id, quiet = false) => ajax({ reads: groupInfo, url: `/group/${groupId}`, isJson: true, needToken: true, quiet, mayBeEmpty: true })

export const get_member_page = (query: MemberQuery, quiet = false) => ajax({ reads: memberPage, url: '/group/member/page', params: { ...query }, needToken: true, quiet })

const MAX_NAMESAKES = 60

/**
 * Fetches a group to store it. If its first page of members lacks the user, as in large groups, the user's own
 * membership is fetched, too.
 */
export async function getGroupWithOwnMembership(groupId: Id, quiet = false): Promise<{ data: GroupInfo | undefined }> {
  const { data } = await getGroupInfo(groupId, quiet)
  const me = useUser().user
  const isMe = ({ uid }: GroupMember) => sameId(uid, me?.id)
  const page = data?.memberPage
  if (!me || !page || page.content.length >= page.totalElements || page.content.some(isMe))
    return { data: data ?? undefined }
  // If fetching the user's own membership fails, the group is still returned without it.
  const ownMemberships = await ajax({ reads: memberPage, url: '/group/member/page', params: { id: groupId, name: me.name, currentPage: 0, size: MAX_NAMESAKES }, needToken: true, quiet: true })
    .then(answer => answer.data.content.filter(isMe), () => [])
  return { data: { ...data, memberPage: { ...page, content: [...page.content, ...ownMemberships] } } }
}

const request = (method: 'POST' | 'DELETE', url: string) => ajax({ url, method, isJson: true, needToken: true })
const post = (url: string, data: object) => ajax({ url, method: 'POST', data, isJson: true, needToken: true })

/**
 * Returns the limit for the user's groups, and whether an advertisement must be watched before creating another.
 * `getGroupMemberUp` does the same for adding `count` members to a group.
 */
export const getUserGroupUp = () => ajax({ reads: groupLimit, url: '/group/getUserGroupUp', needToken: true })
export const getGroupMemberUp = (groupId: Id, count: number) => ajax({ reads: groupLimit, url: '/group/getGroupMemberUp', method: 'POST', data: { groupId, count }, isJson: true, needToken: true })

/** Creates a group and returns its id. `idList` are the other members; the server adds the creator. */
export const createGroup = (name: string, idList: Id[]) => ajax({ reads: id, url: '/group', method: 'POST', data: { state: 0, name, idList }, isJson: true, needToken: true, makes: {
  what: 'group',
  mark: name,
  async findExisting(earlier) {
    const { data } = await getDataSecond(true)
    const ownGroups = data.groupList?.filter(({ uid }) => sameId(uid, useUser().user?.id)) ?? []
    const existingGroup = findCreatedRecordIn(ownGroups.map(({ id: groupId, name, createtime }) => ({ id: groupId, text: name, createTime: createtime })), earlier)
    return existingGroup && { data: existingGroup.id }
  },
} })
/** Adds friends of the user to a group. */
export const applyGroup = (groupId: Id, idList: Id[]) => post('/group/inviteUser', { idList, groupId })
/** Adds users to a group by its QR code, which the user `inviteId` has shared. */
export const codeInviteUser = (groupId: Id, inviteId: Id, idList: Id[], mark?: string) => post('/group/codeInviteUser', { idList, groupId, inviteId, mark })

/**
 * Creates the write options for a new group name or notice. Every change is announced in the chat, so a retry first
 * checks whether the text is set already.
 */
const createNoticeWrite = (groupId: Id, field: 'name' | 'notice', text: string) => ({
  what: `${field} of group ${groupId}`,
  findExisting: async () => (await getGroupInfo(groupId, true)).data?.[field] === text ? {} : undefined,
})
export const editGroupName = (groupId: Id, name: string) =>
  ajax({ url: `/group/${groupId}/name`, method: 'PATCH', params: { name }, isJson: true, needToken: true, makes: createNoticeWrite(groupId, 'name', name) })
export const editGroupNotice = (groupId: Id, text: string) =>
  ajax({ url: '/group/notice/add', method: 'POST', data: { groupId, text }, isJson: true, needToken: true, makes: createNoticeWrite(groupId, 'notice', text) })
/** Lets only the owner and managers write in the group. */
export const forbidden = (groupId: Id) => request('POST', `/group/block/${groupId}`)
export const unforbidden = (groupId: Id) => request('DELETE', `/group/block/${groupId}`)
export const allowed = (groupId: Id) => request('POST', `/group/allowed/${groupId}`)
/** Closes the group for new members; `allowed` opens it again. */
export const notAllowed = (groupId: Id) => request('DELETE', `/group/allowed/${groupId}`)
/**
 * Makes another member the owner of the group. If a retry is refused because the user is no longer the owner, that
 * counts as a success.
 */
export const transfer = (groupId: Id, uid: Id) => ajax({
  url: `/group/transfer/${groupId}`,
  method: 'POST',
  params: { uid },
  isJson: true,
  needToken: true,
  isDone: async () => sameId((await getGroupInfo(groupId, true)).data?.uid, uid),
})
const createLeaveRequest = (url: string) => (groupId: Id) => forgetAttemptsAfterDeletion('group', ajax({ url: url + groupId, method: 'DELETE', isJson: true, needToken: true, isDone: () => checkRecordMissing(getGroupInfo(groupId, true)) }))
export const quitGroup = createLeaveRequest('/group/member/quit/')
export const disbandGroup = createLeaveRequest('/group/')

export const removeGroupMember = (groupId: Id, idList: Id[]) => post('/group/member/delete', { idList, groupId })
/** Sets the user's own nickname in the group. */
export const setMyFalias = (groupId: Id, alias: string) => post('/group/member/alias', { alias, groupId })
/** Makes members of a group managers (`type` 0), or ordinary members again (1). */
export const updateManage = (groupId: Id, manageList: Id[], type: 0 | 1) => post('/group/updateManage', { manageList, groupId, type })
export const getGroupManage = (groupId: Id) => ajax({ reads: list(groupMember), url: '/group/getManageList', params: { groupId }, needToken: true })
