import type { DepartmentMemberRow, DepartmentRow, OrganizationRow, UserRow } from '../types'
import type { Id } from '@/common/ids'
import { DepartmentMemberTable, DepartmentTable, OrganizationTable } from '@/db/contactTables'
import { database } from '@/db/currentDatabase'
import { select, selectFirst } from '@/db/queries'

/** The user's organisation, if any */
export function findOrganization(db = database()): Promise<OrganizationRow | undefined> {
  return selectFirst(OrganizationTable, { remove: 0 }, db)
}

/** Returns the direct subdepartments of a department; with `parentId` 0, the departments at the top level. */
export function findDepartments(organizationId: Id, parentId: Id, db = database()): Promise<DepartmentRow[]> {
  return select(DepartmentTable, { organizationId, parentId, remove: 0 }, db)
}

export function findDepartmentChilds(parentId: Id, db = database()): Promise<DepartmentRow[]> {
  return select(DepartmentTable, { parentId, remove: 0 }, db)
}

export function findDepartment(id: Id, db = database()): Promise<DepartmentRow | undefined> {
  return selectFirst(DepartmentTable, { id }, db)
}

/** A member of a department with details from the contacts, which are null if the member is no contact */
export type Colleague = DepartmentMemberRow & { [Name in 'name' | 'alias' | 'telephone' | 'email' | 'gender' | 'motto' | 'disturb']: UserRow[Name] | null }

export function findOrgMembers(departmentId: Id, db = database()): Promise<Colleague[]> {
  return db.all(`SELECT DepartmentMembers.*, name, alias, telephone, email, gender, motto, disturb
    FROM DepartmentMembers LEFT JOIN Users ON Users.id = DepartmentMembers.uid
    WHERE departmentId = ? AND DepartmentMembers.remove = 0`, [Number(departmentId)])
}

export function findOrgMember(uid: Id, db = database()): Promise<DepartmentMemberRow | undefined> {
  return selectFirst(DepartmentMemberTable, { uid }, db)
}
