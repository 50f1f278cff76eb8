/*
 * Checks how contacts, groups, friend requests and muted chats are stored, by writing through the
 * data functions and reading back. Before each test, a new user signs in and gets the same seed
 * data, so tests don't build on each other's changes. Within a test the order matters, as later
 * steps start from what earlier ones left.
 */
import { beforeEach, expect, it } from 'vitest'
import { useUser } from '@/store/user'
import { findDisturbs } from '../chats/muting'
import { getFzList, insertFzList } from '../moments'
import { refreshOrg, storeAccountData } from '../storeAccountData'
import { signInForTest } from '../testAccount'
import { findApply, insertApply } from './friendRequests'
import { editGroupLeader, findGroup, findGroups, findMembers, insertGroup } from './groups'
import { findDepartments, findOrgMembers } from './organisation'
import { deleteFriend, findBoths, findContacts, findFriends, findOnlyFris, findUser, insertFriend, loadContactNamesIntoStore } from './users'

/**
 * Raised before each test, so the first one signs in as 3001 and no id is used twice.
 */
let me = 3000

/**
 * 1 and 2 are only friends, 4 is only a colleague, and 3 is both.
 */
const people = {
  friendList: [{ id: 1, name: '韩梅梅', alias: '梅梅' }, { id: 2, name: 'O\'Neil' }],
  bothList: [{ id: 3, name: '林涛', organizationId: 7 }],
  contactList: [{ id: 4, name: '高经理', organizationId: 7 }],
}
/**
 * Person 3 belongs to two departments, one inside the other, but must still be listed once.
 */
const organization = {
  id: 7,
  name: '体育馆',
  departmentList: [{ id: 70, organizationId: 7, name: '前台' }, { id: 71, organizationId: 7, parentId: 70, name: '夜班' }],
  memberList: [{ id: 700, uid: 3, departmentId: 70, organizationId: 7, title: '经理' }, { id: 701, uid: 3, departmentId: 71, organizationId: 7, title: '值班' }],
}
const member = (uid: number, type = 0) => ({ id: uid, uid, groupId: 5, name: `成员${uid}`, type })

beforeEach(async () => {
  await signInForTest(++me, '李雷')
  await storeAccountData({ ...people, organization, silentNotificationList: [{ targetId: 2, type: 1 }] })
})

const ids = (rows: { id: number }[]) => rows.map(({ id }) => id)

it('lists each contact once and finds it by name and remark', async () => {
  expect(ids(await findFriends())).toEqual([1, 2, 3, 4])
  expect(ids(await findFriends('梅梅'))).toEqual([1])
  // The quote must reach the query as plain text, and the lower-case n must match the capital in
  // the name.
  expect(ids(await findFriends('\'n'))).toEqual([2])
  // Ids may be strings, unknown ones such as 99 are skipped, and the order of the argument doesn't
  // count.
  expect(ids(await findFriends('', [4, '2', 99]))).toEqual([2, 4])
  // An empty list of ids means nobody, while leaving it out means everybody.
  expect(await findFriends('', [])).toEqual([])
  expect(await findUser(2)).toMatchObject({ disturb: 1, departName: null })
  expect((await findOrgMembers(71))[0]).toMatchObject({ name: '林涛', departName: '夜班', organizationName: '体育馆', title: '值班' })
  expect(ids(await findDepartments(7, 0))).toEqual([70])
  await loadContactNamesIntoStore()
  expect(useUser().aliasMap).toEqual({ 1: '梅梅' })
})

it('keeps a colleague who becomes a friend and stops being one', async () => {
  await insertFriend({ id: 4, name: '高经理' })
  await insertFzList([1, 2, 4].map(uid => ({ id: uid, uid, type: 3, text: '只给朋友看', metadata: '{}', createTime: uid })))
  expect([await findContacts(), await findBoths(), await findOnlyFris()].map(ids)).toEqual([[], [3, 4], [1, 2]])
  // 4 falls back to being a colleague, while 1 disappears altogether. Both lose their moments;
  // those of 2 stay.
  await deleteFriend(4)
  await deleteFriend(1)
  expect([await findContacts(), await findBoths(), await findOnlyFris()].map(ids)).toEqual([[4], [3], [2]])
  expect(ids(await findFriends())).toEqual([2, 3, 4])
  // `insertFriend` was given no organization, so this value must survive from the seed data.
  expect(await findUser(4)).toMatchObject({ organizationId: 7 })
  expect((await Promise.all([1, 2, 4].map(uid => getFzList({ uid })))).map(ids)).toEqual([[], [2], []])
})

it('replaces the contacts with the server\'s data', async () => {
  await refreshOrg({ contactList: [{ id: 8, name: '新同事' }], organization })
  expect([await findContacts(), await findBoths(), await findOnlyFris()].map(ids)).toEqual([[8], [3], [1, 2]])
  // An empty `friendList` removes 1 and 2, whereas the call above left it out and kept them.
  // Leaving out `organization` does clear the departments.
  await refreshOrg({ ...people, friendList: [] })
  expect(ids(await findFriends())).toEqual([3, 4])
  expect(await findDepartments(7, 0)).toEqual([])
})

it('keeps one friend request per user, which becomes unread again when repeated', async () => {
  await insertApply('6', '小明', 1)
  // The number 6 must hit the row stored under '6' and raise its time from 1 to 2.
  await insertApply(6, '小明', 2)
  expect(await findApply(1)).toMatchObject([{ id: 6, status: 0, createtime: 2 }])
  expect(await findApply(0)).toEqual([])
})

it('replaces a group\'s members only if the server has sent all of them', async () => {
  const group = { id: 5, uid: 31, name: '羽毛球', memberPage: { content: [member(31, 1), member(32, 2), member(33)], totalPages: 1, totalElements: 3 } }
  await insertGroup(group)
  expect((await findMembers(5)).map(({ uid }) => uid)).toEqual([32, 31, 33])
  // Only one of two pages has come, so its single member must not replace the three stored ones.
  // The new name isn't taken over either.
  await insertGroup({ ...group, name: '别的', memberPage: { content: [member(31, 1)], totalPages: 2, totalElements: 4 } })
  expect(await findMembers(5)).toHaveLength(3)
  expect(await findGroup(5)).toMatchObject({ name: '羽毛球' })
  // This list is complete again with two members, so 32 must go.
  await insertGroup({ ...group, memberPage: { content: [member(31, 1), member(33)], totalPages: 1, totalElements: 2 } })
  await editGroupLeader(5, 33)
  // Naming 33 as leader also sets the former leader, 31, back to 0.
  expect((await findMembers(5)).map(({ uid, type }) => [uid, type])).toEqual([[33, 1], [31, 0]])
  expect(ids(await findGroups('毛'))).toEqual([5])
  // As an SQL wildcard, the underscore would match every member; it must be searched for
  // literally.
  expect(await findMembers(5, '_')).toEqual([])
})

it('replaces the list of muted chats', async () => {
  // The seed data muted 2, which must be gone, since the match also checks the array's length.
  await storeAccountData({ silentNotificationList: [{ targetId: 3, type: 2 }] })
  expect(await findDisturbs()).toMatchObject([{ targetId: 3, type: 2 }])
})
