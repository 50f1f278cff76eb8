import type { Id } from '@/common/ids'
import type { RobotRecord } from '@/wire/account'
import { robotCreate, robotDel, robotDisable, robotEnable, uploadRobotLogo } from '@/api/account'
import { getGroupInfo } from '@/api/group'
import { removePosition } from '@/common/removePosition'
import { deleteRobot, insertRobot, refreshGroupRobot } from '@/data/people/groups'
import { database } from '@/db/currentDatabase'
import { hint_text } from '@/frame/overlays'
import { downscalePicture } from '@/platform/compressPicture'
import { MAX_AVATAR_PIXELS } from '@/wire/upload'

/** Robots post messages of other programs into a group. Changes go to the server first, then to the local database. */

/** Loads the robots of a group and stores them. Returns undefined if the user isn't a member of the group. */
export async function fetchAndStoreRobots(groupId: Id): Promise<RobotRecord[] | undefined> {
  const db = database()
  const { data } = await getGroupInfo(groupId)
  if (!data)
    return undefined
  const { robotList = [] } = data
  await refreshGroupRobot(groupId, robotList, db)
  return robotList
}

export async function addRobot(robot: { groupId: number, name: string, webhook: string }, logo?: Blob): Promise<void> {
  const db = database()
  const { data } = await robotCreate(robot)
  // The robot exists on the server even if its picture couldn't be uploaded.
  if (logo)
    await downscalePicture(logo, MAX_AVATAR_PIXELS).then(removePosition).then(picture => uploadRobotLogo(data.id, picture)).catch(() => hint_text('机器人已创建，头像没有上传成功'))
  await insertRobot({ ...data, groupId: robot.groupId }, db)
}

export async function removeRobot(id: number): Promise<void> {
  const db = database()
  await robotDel(id)
  await deleteRobot(id, db)
}

export async function setRobotEnabled(robot: RobotRecord, on: boolean): Promise<void> {
  const db = database()
  await (on ? robotEnable : robotDisable)(robot.id)
  await insertRobot({ ...robot, state: on ? 1 : 0 }, db)
}
