import type { Id } from '@/common/ids'
import type { GroupInfo, GroupMember, MemberQuery } from '@/wire/group'
import { sameId } from '@/common/ids'
import { id, list } from '@/common/schema'
import { useUser } from '@/store/user'
import { groupInfo, groupLimit, groupMember, memberPage } from '@/wire/group'
import { getDataSecond } from './account'
import { ajax, isRecordMissing } from './client'
import { clearPendingAfter, findRecordCreatedBy } from './writes/pendingWrites'

/** Returns no data if the group doesn't exist or the user isn't a member. */
export const getGroupInfo = (id: Id, quiet = false) => ajax({ reads: groupInfo, url: `/group/${id}`, isJson: true, needToken: true, quiet, mayBeEmpty: true })

export const get_member_page = (query: MemberQuery, quiet = false) => ajax({ reads: memberPage, url: '/group/member/page', params: { ...query }, needToken: true, quiet })

const MAX_NAMESAKES = 60

/** Fetches a group to store it, including the user's own membership, which the first page of a large group may lack. */
export async function getOwnGroup(id: Id, quiet = false): Promise<{ data: GroupInfo | undefined }> {
  const { data } = await getGroupInfo(id, quiet)
  const me = useUser().user
  const isMe = ({ uid }: GroupMember) => sameId(uid, me?.id)
  const page = data?.memberPage
  if (!me || !page || page.content.length >= page.totalElements || page.content.some(isMe))
    return { data: data ?? undefined }
  // If the user's own record can't be fetched, the group is still shown without it.
  const own = await ajax({ reads: memberPage, url: '/group/member/page', params: { id, name: me.name, currentPage: 0, size: MAX_NAMESAKES }, needToken: true, quiet: true })
    .then(answer => answer.data.content.filter(isMe), () => [])
  return { data: { ...data, memberPage: { ...page, content: [...page.content, ...own] } } }
}

const request = (method: 'POST' | 'DELETE', url: string) => ajax({ url, method, isJson: true, needToken: true })
const post = (url: string, data: object) => ajax({ url, method: 'POST', data, isJson: true, needToken: true })

/** Whether the user must watch an advertisement before creating another group or adding `count` members */
export const getUserGroupUp = () => ajax({ reads: groupLimit, url: '/group/getUserGroupUp', needToken: true })
export const getGroupMemberUp = (groupId: Id, count: number) => ajax({ reads: groupLimit, url: '/group/getGroupMemberUp', method: 'POST', data: { groupId, count }, isJson: true, needToken: true })

/** Creates a group and returns its id. `idList` needn't contain the creator. */
export const createGroup = (name: string, idList: Id[]) => ajax({ reads: id, url: '/group', method: 'POST', data: { state: 0, name, idList }, isJson: true, needToken: true, makes: {
  what: 'group',
  mark: name,
  async findExisting(earlier) {
    const { data } = await getDataSecond(true)
    const own = data.groupList?.filter(({ uid }) => sameId(uid, useUser().user?.id)) ?? []
    const found = findRecordCreatedBy(own.map(({ id, name, createtime }) => ({ id, text: name, createTime: createtime })), earlier)
    return found && { data: found.id }
  },
} })
/** Adds friends of the user to a group. */
export const applyGroup = (groupId: Id, idList: Id[]) => post('/group/inviteUser', { idList, groupId })
/** Adds users to a group by its QR code, which the user `inviteId` has shared. */
export const codeInviteUser = (groupId: Id, inviteId: Id, idList: Id[], mark?: string) => post('/group/codeInviteUser', { idList, groupId, inviteId, mark })

/** Every change posts a notice in the chat, so a retry first checks whether the text is set already. */
const createNoticeWrite = (id: Id, field: 'name' | 'notice', text: string) => ({
  what: `${field} of group ${id}`,
  findExisting: async () => (await getGroupInfo(id, true)).data?.[field] === text ? {} : undefined,
})
export const editGroupName = (id: Id, name: string) =>
  ajax({ url: `/group/${id}/name`, method: 'PATCH', params: { name }, isJson: true, needToken: true, makes: createNoticeWrite(id, 'name', name) })
export const editGroupNotice = (groupId: Id, text: string) =>
  ajax({ url: '/group/notice/add', method: 'POST', data: { groupId, text }, isJson: true, needToken: true, makes: createNoticeWrite(groupId, 'notice', text) })
/** Lets only the owner and managers write in the group. */
export const forbidden = (id: Id) => request('POST', `/group/block/${id}`)
export const unforbidden = (id: Id) => request('DELETE', `/group/block/${id}`)
export const allowed = (id: Id) => request('POST', `/group/allowed/${id}`)
/** Closes the group for new members. */
export const notAllowed = (id: Id) => request('DELETE', `/group/allowed/${id}`)
/** Makes a member the owner. A retry would be refused, because the user is no longer the owner. */
export const transfer = (groupId: Id, uid: Id) => ajax({
  url: `/group/transfer/${groupId}`,
  method: 'POST',
  params: { uid },
  isJson: true,
  needToken: true,
  isDone: async () => sameId((await getGroupInfo(groupId, true)).data?.uid, uid),
})
const createLeaveRequest = (url: string) => (id: Id) => clearPendingAfter('group', ajax({ url: url + id, method: 'DELETE', isJson: true, needToken: true, isDone: () => isRecordMissing(getGroupInfo(id, true)) }))
export const quitGroup = createLeaveRequest('/group/member/quit/')
export const disbandGroup = createLeaveRequest('/group/')

export const removeGroupMember = (groupId: Id, idList: Id[]) => post('/group/member/delete', { idList, groupId })
/** Sets the user's own nickname in the group. */
export const setMyFalias = (groupId: Id, alias: string) => post('/group/member/alias', { alias, groupId })
/** `type` 0 makes members managers, 1 removes them as managers. */
export const updateManage = (groupId: Id, manageList: Id[], type: 0 | 1) => post('/group/updateManage', { manageList, groupId, type })
export const getGroupManage = (groupId: Id) => ajax({ reads: list(groupMember), url: '/group/getManageList', params: { groupId }, needToken: true })
