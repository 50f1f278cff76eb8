/*
 * Stores organizations, their departments and the people in them, and finds a user's organization
 * through the membership records.
 */
import type { Stored } from './collection'
import { defineCollection } from './collection'

export interface Organization extends Stored {
  name: string
}

export interface Department extends Stored {
  organizationId: number
  parentId: number
  name: string
  leaderUid: number
}

export interface DepartmentMember extends Stored {
  uid: number
  departmentId: number
  /**
   * `organizationOf` reads this field and never looks at the department's own `organizationId`.
   */
  organizationId: number
  title: string
}

export const organizations = defineCollection<Organization>('organizations')

export const departments = defineCollection<Department>('departments')
export const departmentsOf = departments.index(department => department.organizationId)

export const departmentMembers = defineCollection<DepartmentMember>('departmentMembers')
export const departmentMembersOf = departmentMembers.index(member => member.organizationId)
const departmentMembersByUser = departmentMembers.index(member => member.uid)

/**
 * Goes by the first membership found, even if the user has several; without one, the result is
 * undefined. `areColleagues` compares two results with `===`, so returning a copy here would break
 * it.
 */
export function organizationOf(uid: number): Readonly<Organization> | undefined {
  const member = departmentMembersByUser(uid).at(0)
  return member && organizations.get(member.organizationId)
}
