/*
 * Seeds one organization with three top-level departments and puts the listed user ids into them.
 */
import { departmentMembers, departments, organizations } from '../world/organization'

export function seedOrganization(): void {
  const { id: organizationId } = organizations.add({ name: '木兰科技' })
  const teams: [name: string, people: number[], title: string][] = [
    ['产品部', [1, 4, 12, 13], '产品经理'],
    ['研发部', [2, 3, 7, 14, 15, 16], '工程师'],
    ['设计部', [6, 17], '设计师'],
  ]
  for (const [name, people, title] of teams) {
    const department = departments.add({ organizationId, parentId: 0, name, leaderUid: people[0] })
    // The first person listed is the department's leader and gets a title made from its name, such
    // as 产品部负责人; the others share `title`.
    people.forEach((uid, at) => departmentMembers.add({ uid, departmentId: department.id, organizationId, title: at ? title : `${name}负责人` }))
  }
}
