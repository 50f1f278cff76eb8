import { randomUUID } from 'node:crypto'
import { MANAGER, MEMBER, OWNER } from '@/wire/group'
import { now } from '../clock'
import { addMemberSilently } from '../messaging/membership'
import { groups, robots } from '../world/groups'
import { users } from '../world/people'

/** Age of the seeded groups: they must be older than their first messages. */
const GROUP_AGE_MS = 90 * 24 * 3600_000

function createGroup(name: string, notice: string, [owner, ...others]: number[], managers: number): void {
  const createtime = now() - GROUP_AGE_MS
  const group = groups.add({ uid: owner, name, notice, state: 0, allowjoin: 0, createtime })
  addMemberSilently(group, owner, OWNER)
  others.forEach((uid, at) => addMemberSilently(group, uid, at < managers ? MANAGER : MEMBER))
}

export function seedGroups(): void {
  const everybody = users.all().map(user => user.id)
  createGroup('周末爬山小分队', '周六早上七点，西门地铁站集合', [2, 1, 4, 5, 9, 10], 1)
  createGroup('木兰产品讨论', '', [1, 2, 3, 4, 6, 7, 12, 13, 14], 2)
  createGroup('青禾小区邻里群', '有事群里说，请勿发广告。快递代收请联系物业前台。', everybody.reverse().sort((one, other) => Number(one > 10) - Number(other > 10)), 3)
  createGroup('一页读书会', '本月共读《城市里的树》，月底一起聊聊。', [1, 3, 6, 8, 10, 15, 18, 27], 1)
  createGroup('羽毛球搭子', '每周四晚八点，请提前一天报名。', [9, 1, 2, 5, 7, 22], 1)
  robots.add({ groupId: 1, uid: 2, uuid: randomUUID(), name: '天气小助手', webhook: '', state: 1, sign: 'weather', createtime: now() - GROUP_AGE_MS })
}
