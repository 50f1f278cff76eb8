/*
 * Checks that `loadAllGroupMembers` ends up with the current members when the group changes
 * halfway through loading. The mocked page request serves slices of a shared array and, once,
 * changes both that array and the local database. The change to the local members makes the loader
 * drop what it has fetched and request all pages again.
 */
import type { GroupMember } from '@/wire/group'
import { expect, it, vi } from 'vitest'
import { get_member_page } from '@/api/group'
import { deleteGroupMember, editGroupName, findGroup, findMembers, findRobots, insertGroup, insertRobot, setMemberAlias } from '@/data/people/groups'
import { signInForTest } from '@/data/testAccount'
import { loadAllGroupMembers } from './members'

vi.mock('@/api/group')

it('loads all members of a large group without undoing changes made meanwhile', async () => {
  await signInForTest(1, '林夏')
  const all = Array.from({ length: 450 }, (_, at): GroupMember => ({ id: at + 1, groupId: 5, uid: at + 1, name: `成员${at + 1}`, alias: '', type: 0 }))
  const group = { id: 5, uid: 1, name: '读书会', robotList: [], createtime: 1, memberPage: { content: all.slice(0, 20), totalElements: all.length, totalPages: 23 } }
  await insertGroup(group)

  let told = false
  vi.mocked(get_member_page).mockImplementation(async ({ currentPage = 0, size = 0 }) => {
    // Hands out copies, so that the alias set below doesn't reach members already delivered. The
    // first pass therefore really holds outdated data.
    const content = all.slice(currentPage * size, (currentPage + 1) * size).map(member => ({ ...member }))
    // With 200 members a page, page 2 is the last. Members 2 and 3 were already delivered on page
    // 0.
    if (currentPage === 2 && !told) {
      told = true
      Object.assign(all[1], { alias: '二哥' })
      all.splice(2, 1)
      await editGroupName(5, '观影会')
      await insertRobot({ id: 9, groupId: 5, uid: 1, name: '天气', uuid: 'a', webhook: '', state: 1, createtime: 1 })
      await setMemberAlias(2, 5, '二哥')
      await deleteGroupMember(5, [3])
    }
    return { code: 200, message: '', data: { content, totalElements: all.length, totalPages: 3 } }
  })
  await loadAllGroupMembers(group)

  const members = await findMembers(5)
  expect(members).toHaveLength(449)
  expect(members.filter(({ uid }) => uid < 4).map(({ uid, alias }) => `${uid}${alias}`)).toEqual(['1', '2二哥'])
  // The `group` passed in still has the old name and no robots, so neither may be written back.
  expect([(await findGroup(5))!.name, (await findRobots(5)).map(({ name }) => name)]).toEqual(['观影会', ['天气']])
})
