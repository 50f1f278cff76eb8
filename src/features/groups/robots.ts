import type { Id } from '@/common/ids'
import type { RobotRecord } from '@/wire/account'
import { robotCreate, robotDel, robotDisable, robotEnable, uploadRobotLogo } from '@/api/account'
import { getGroupInfo } from '@/api/group'
import { deleteRobot, insertRobot, refreshGroupRobot } from '@/data/people/groups'
import { database } from '@/db/session'
import { hint_text } from '@/frame/overlays'
import { withinPoints } from '@/platform/shrink'
import { FACE_POINTS } from '@/wire/upload'

/** The robots that bring messages of other programs into a group: at the server first, then here. */

/** Takes over which ones a group has. Nothing when the user isn't in it. */
export async function fetchRobots(groupId: Id): Promise<RobotRecord[] | undefined> {
  const db = database()
  const { data } = await getGroupInfo(groupId)
  if (!data)
    return undefined
  const { robotList = [] } = data
  await refreshGroupRobot(groupId, robotList, db)
  return robotList
}

export async function createRobot(robot: { groupId: number, name: string, webhook: string }, logo?: Blob): Promise<void> {
  const db = database()
  const { data } = await robotCreate(robot)
  // Without its picture it is one all the same.
  if (logo)
    await withinPoints(logo, FACE_POINTS).then(face => uploadRobotLogo(data.id, face)).catch(() => hint_text('机器人已创建，头像没有上传成功'))
  await insertRobot({ ...data, groupId: robot.groupId }, db)
}

export async function removeRobot(id: number): Promise<void> {
  const db = database()
  await robotDel(id)
  await deleteRobot(id, db)
}

export async function turnRobot(robot: RobotRecord, on: boolean): Promise<void> {
  const db = database()
  await (on ? robotEnable : robotDisable)(robot.id)
  await insertRobot({ ...robot, state: on ? 1 : 0 }, db)
}
