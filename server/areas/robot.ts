/*
 * Lets group members add robots to a group, and lets the creator of a robot remove, enable or
 * disable it. Each handler checks permission first, then changes the stored robot, and only then
 * notifies the group, so that a client that reloads on the notice finds the new state.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { RobotRecord } from '@/wire/account'
import { randomUUID } from 'node:crypto'
import { ACTION } from '@/wire/packets'
import { now } from '../clock'
import { ensureCanAddRobot } from '../messaging/groupLimits'
import { notifyGroup } from '../messaging/notifyGroup'
import { ensureGroupMember } from '../messaging/posting'
import { Refusal } from '../refusal'
import { robots } from '../world/groups'

const MAX_URL_LENGTH = 2000

function readWebhook(fields: SignedInRequest['fields']): string {
  const address = fields.text('webhook', '')
  // Only the length is checked here. A missing address becomes an empty string and is accepted, so
  // a robot can exist without a webhook.
  if (address.length > MAX_URL_LENGTH)
    throw new Refusal('webhook地址不正确')
  return address
}

/** Returns the robot that the request names; throws unless the user has created it. */
function getOwnRobot({ actor, fields }: SignedInRequest) {
  const robot = robots.get(fields.number('id'))
  if (!robot || robot.uid !== actor.id)
    throw new Refusal('机器人不存在或无权操作')
  return robot
}

export function groupRobotRoutes(route: Routes) {
  route.once.post('/group/robot', (request): RobotRecord => {
    const { actor, fields } = request
    const groupId = fields.number('groupId')
    // Membership is checked before the limit, so outsiders don't learn whether the group has room
    // for another robot.
    ensureGroupMember(actor.id, groupId)
    ensureCanAddRobot(groupId)
    const robot = robots.add({
      groupId,
      uid: actor.id,
      uuid: randomUUID(),
      name: fields.requiredLine('name', '请输入机器人名称'),
      webhook: readWebhook(fields),
      state: 1,
      createtime: now(),
    })
    request.created = robot.id
    notifyGroup(groupId, ACTION.robotsChanged)
    return robot
  }, robots)
  route.delete('/group/robot/:id', (request) => {
    const robot = getOwnRobot(request)
    robots.remove(robot.id)
    // The group id comes from the record read before the removal, as the table no longer has it.
    notifyGroup(robot.groupId, ACTION.robotsChanged)
  })

  // Returns a handler for a fixed state, so both routes share the ownership check and the notice.
  // New robots start with state 1, the same as enabled ones.
  const setState = (state: number) => (request: SignedInRequest) => {
    const robot = getOwnRobot(request)
    robots.change(robot.id, { state })
    notifyGroup(robot.groupId, ACTION.robotsChanged)
  }
  route.post('/group/robot/enable/:id', setState(1))
  route.post('/group/robot/disable/:id', setState(0))
}
