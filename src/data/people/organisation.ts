import type { DepartmentMemberRow, DepartmentRow, OrganizationRow, UserRow } from '../types'
import type { Id } from '@/common/ids'
import { DepartmentMemberTable, DepartmentTable, OrganizationTable } from '@/db/contactTables'
import { select, selectFirst } from '@/db/records'
import { database } from '@/db/session'

/** The user's organisation, if they have one */
export function findOrganization(db = database()): Promise<OrganizationRow | undefined> {
  return selectFirst(OrganizationTable, { remove: 0 }, db)
}

/** The departments right below another one; 0 for those at the top */
export function findDepartments(organizationId: Id, parentId: Id, db = database()): Promise<DepartmentRow[]> {
  return select(DepartmentTable, { organizationId, parentId, remove: 0 }, db)
}

export function findDepartmentChilds(parentId: Id, db = database()): Promise<DepartmentRow[]> {
  return select(DepartmentTable, { parentId, remove: 0 }, db)
}

export function findDepartment(id: Id, db = database()): Promise<DepartmentRow | undefined> {
  return selectFirst(DepartmentTable, { id }, db)
}

/** Who works in a department, with what the user knows of them */
export type Colleague = DepartmentMemberRow & { [Name in 'name' | 'alias' | 'telephone' | 'email' | 'gender' | 'motto' | 'disturb']: UserRow[Name] | null }

export function findOrgMembers(departmentId: Id, db = database()): Promise<Colleague[]> {
  return db.all(`SELECT DepartmentMembers.*, name, alias, telephone, email, gender, motto, disturb
    FROM DepartmentMembers LEFT JOIN Users ON Users.id = DepartmentMembers.uid
    WHERE departmentId = ? AND DepartmentMembers.remove = 0`, [Number(departmentId)])
}

export function findOrgMember(uid: Id, db = database()): Promise<DepartmentMemberRow | undefined> {
  return selectFirst(DepartmentMemberTable, { uid }, db)
}
