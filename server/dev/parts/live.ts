import type { Routes } from '../../kernel'
import { users } from '../../world/people'

/** Sets whether a user is a super user of live rooms, and their grade there. */
export function livePanelRoutes({ open }: Routes) {
  open.post('/dev/live', ({ fields }) => {
    const id = fields.number('userId')
    const { isSuperUser = false, imGrade } = users.get(id)!
    return users.change(id, { isSuperUser: fields.text('isSuperUser', String(isSuperUser)) === 'true', imGrade: fields.number('grade', imGrade) })
  })
}
