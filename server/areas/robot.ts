import type { Call, Routes } from '../kernel'
import type { RobotRecord } from '@/wire/account'
import { randomUUID } from 'node:crypto'
import { ACTION } from '@/wire/packets'
import { now } from '../clock'
import { tellMembers } from '../messaging/groupNews'
import { mustBeMember } from '../messaging/posting'
import { Refusal } from '../refusal'
import { robots } from '../world/groups'

const LONGEST_ADDRESS = 2000

function webhookIn(fields: Call['fields']): string {
  const address = fields.text('webhook', '')
  if (address.length > LONGEST_ADDRESS)
    throw new Refusal('webhook地址不正确')
  return address
}

/** Only who made a robot may change it. */
function ownRobot({ actor, fields }: Call) {
  const robot = robots.get(fields.number('id'))
  if (!robot || robot.uid !== actor.id)
    throw new Refusal('机器人不存在或无权操作')
  return robot
}

export function robot(route: Routes) {
  route.once.post('/group/robot', (call): RobotRecord => {
    const { actor, fields } = call
    const groupId = fields.number('groupId')
    mustBeMember(actor.id, groupId)
    const robot = robots.add({
      groupId,
      uid: actor.id,
      uuid: randomUUID(),
      name: fields.filled('name', '请输入机器人名称'),
      webhook: webhookIn(fields),
      state: 1,
      createtime: now(),
    })
    call.created = robot.id
    tellMembers(groupId, ACTION.robotsChanged)
    return robot
  }, robots)
  route.delete('/group/robot/:id', (call) => {
    const robot = ownRobot(call)
    robots.remove(robot.id)
    tellMembers(robot.groupId, ACTION.robotsChanged)
  })

  const turn = (state: number) => (call: Call) => {
    const robot = ownRobot(call)
    robots.change(robot.id, { state })
    tellMembers(robot.groupId, ACTION.robotsChanged)
  }
  route.post('/group/robot/enable/:id', turn(1))
  route.post('/group/robot/disable/:id', turn(0))
}
