import type { Id } from '@/common/ids'
import type { GroupInfo, GroupMember, MemberQuery } from '@/wire/group'
import { sameId } from '@/common/ids'
import { id, list } from '@/common/read'
import { useUser } from '@/store/user'
import { groupInfo, groupLimit, groupMember, memberPage } from '@/wire/group'
import { getDataSecond } from './account'
import { ajax, isMissing } from './client'
import { clearPendingAfter, findPublished } from './writes/pendingWrites'

/** Nothing for who isn't in the group, or when there is no such group */
export const getGroupInfo = (id: Id, quiet = false) => ajax({ reads: groupInfo, url: `/group/${id}`, isJson: true, needToken: true, quiet, mayBeEmpty: true })

export const get_member_page = (query: MemberQuery, quiet = false) => ajax({ reads: memberPage, url: '/group/member/page', params: { ...query }, needToken: true, quiet })

const MOST_NAMESAKES = 60

/** A group to be stored: with the user among its members, though a large one's first page may lack them. */
export async function getOwnGroup(id: Id, quiet = false): Promise<{ data: GroupInfo | undefined }> {
  const { data } = await getGroupInfo(id, quiet)
  const me = useUser().user
  const isMe = ({ uid }: GroupMember) => sameId(uid, me?.id)
  const page = data?.memberPage
  if (!me || !page || page.content.length >= page.totalElements || page.content.some(isMe))
    return { data: data ?? undefined }
  // The user's own record is a convenience: if it can't be fetched, the group is shown without it.
  const own = await ajax({ reads: memberPage, url: '/group/member/page', params: { id, name: me.name, currentPage: 0, size: MOST_NAMESAKES }, needToken: true, quiet: true })
    .then(answer => answer.data.content.filter(isMe), () => [])
  return { data: { ...data, memberPage: { ...page, content: [...page.content, ...own] } } }
}

const call = (method: 'POST' | 'DELETE', url: string) => ajax({ url, method, isJson: true, needToken: true })
const post = (url: string, data: object) => ajax({ url, method: 'POST', data, isJson: true, needToken: true })

/** Whether the user must watch an advertisement before one more group, or `count` more members, are allowed */
export const getUserGroupUp = () => ajax({ reads: groupLimit, url: '/group/getUserGroupUp', needToken: true })
export const getGroupMemberUp = (groupId: Id, count: number) => ajax({ reads: groupLimit, url: '/group/getGroupMemberUp', method: 'POST', data: { groupId, count }, isJson: true, needToken: true })

/** Answers the new group's id. The one who creates it needn't be in the list. */
export const createGroup = (name: string, idList: Id[]) => ajax({ reads: id, url: '/group', method: 'POST', data: { state: 0, name, idList }, isJson: true, needToken: true, makes: {
  what: 'group',
  mark: name,
  async findExisting(earlier) {
    const { data } = await getDataSecond(true)
    const own = data.groupList?.filter(({ uid }) => sameId(uid, useUser().user?.id)) ?? []
    const found = findPublished(own.map(({ id, name, createtime }) => ({ id, text: name, createTime: createtime })), earlier)
    return found && { data: found.id }
  },
} })
/** Takes the user's friends into a group. */
export const applyGroup = (groupId: Id, idList: Id[]) => post('/group/inviteUser', { idList, groupId })
/** Joins people to a group by its QR code, which `inviteId` has shared. */
export const codeInviteUser = (groupId: Id, inviteId: Id, idList: Id[], mark?: string) => post('/group/codeInviteUser', { idList, groupId, inviteId, mark })

/** Each leaves a line in the chat: one whose answer got lost isn't told to everybody again. */
const telling = (id: Id, field: 'name' | 'notice', text: string) => ({
  what: `${field} of group ${id}`,
  findExisting: async () => (await getGroupInfo(id, true)).data?.[field] === text ? {} : undefined,
})
export const editGroupName = (id: Id, name: string) =>
  ajax({ url: `/group/${id}/name`, method: 'PATCH', params: { name }, isJson: true, needToken: true, makes: telling(id, 'name', name) })
export const editGroupNotice = (groupId: Id, text: string) =>
  ajax({ url: '/group/notice/add', method: 'POST', data: { groupId, text }, isJson: true, needToken: true, makes: telling(groupId, 'notice', text) })
/** Only those who lead the group may write. */
export const forbidden = (id: Id) => call('POST', `/group/block/${id}`)
export const unforbidden = (id: Id) => call('DELETE', `/group/block/${id}`)
export const allowed = (id: Id) => call('POST', `/group/allowed/${id}`)
/** Nobody can join any more. */
export const notAllowed = (id: Id) => call('DELETE', `/group/allowed/${id}`)
/** Makes a member the owner. Who has done so may not do it again. */
export const transfer = (groupId: Id, uid: Id) => ajax({
  url: `/group/transfer/${groupId}`,
  method: 'POST',
  params: { uid },
  isJson: true,
  needToken: true,
  isDone: async () => sameId((await getGroupInfo(groupId, true)).data?.uid, uid),
})
const part = (url: string) => (id: Id) => clearPendingAfter('group', ajax({ url: url + id, method: 'DELETE', isJson: true, needToken: true, isDone: () => isMissing(getGroupInfo(id, true)) }))
export const quitGroup = part('/group/member/quit/')
export const disbandGroup = part('/group/')

export const removeGroupMember = (groupId: Id, idList: Id[]) => post('/group/member/delete', { idList, groupId })
/** The name that the user goes by in the group */
export const setMyFalias = (groupId: Id, alias: string) => post('/group/member/alias', { alias, groupId })
/** `type` 0 makes members managers, 1 ends that. */
export const updateManage = (groupId: Id, manageList: Id[], type: 0 | 1) => post('/group/updateManage', { manageList, groupId, type })
export const getGroupManage = (groupId: Id) => ajax({ reads: list(groupMember), url: '/group/getManageList', params: { groupId }, needToken: true })
