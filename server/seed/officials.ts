import { follows, officialMenus, officials } from '../world/officials'
import { FOUNDERS } from './people'

export function seedOfficials(): void {
  const team = officials.add({
    account: 'mivora',
    name: 'Mivora团队',
    description: '新功能、使用技巧和服务通知',
    greet: '欢迎来到Mivora，有什么想说的都可以告诉我们。',
    webhook: '',
    website: '',
  })
  const city = officials.add({
    account: 'citylife',
    name: '城市漫游',
    description: '每周一条适合散步的路线',
    sign: 'walk',
    greet: '你好，周末想去哪里走走？',
    webhook: '',
    website: '',
  })
  const menus: [number, string, string][] = [[team.id, '新功能', '最近有什么新功能？'], [team.id, '意见反馈', '我想提一个建议'], [city.id, '本周路线', '本周路线']]
  menus.forEach(([serverId, name, content], sort) => officialMenus.add({ serverId, parentId: 0, name, sort, type: 0, content }))
  FOUNDERS.forEach((_, at) => follows.add({ uid: at + 1, serverId: team.id }))
  follows.add({ uid: 1, serverId: city.id })
}
