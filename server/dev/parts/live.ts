import type { Routes } from '../../kernel'
import { users } from '../../world/people'

/** Makes a user a super user of live rooms, or takes that back, and sets the user's grade there. */
export function liveRoleAndGradeRoutes({ open }: Routes) {
  open.post('/dev/live', ({ fields }) => {
    const id = fields.number('userId')
    const { isSuperUser = false, imGrade } = users.get(id)!
    return users.change(id, { isSuperUser: fields.text('isSuperUser', String(isSuperUser)) === 'true', imGrade: fields.number('grade', imGrade) })
  })
}
