/*
 * Fills the collections with a starting world of users, friendships, a company, groups, official
 * accounts, partner accounts and messages. seedWorld clears what was there and runs the steps in a
 * fixed order, since later steps refer to earlier records by literal numbers. The code counts on
 * person n of the list getting user id n: the founders come first as 1 to 10, then the neighbours.
 */
import { addUser } from '../signIn/accounts'
import { setPassword, verifierOf } from '../signIn/passwords'
import { clearWorld } from './collection'
import { groups, MANAGER, MEMBER, members, OWNER } from './groups'
import { follows, officialMenus, officials } from './officials'
import { departmentMembers, departments, organizations } from './organization'
import { partners } from './partners'
import { befriend, users } from './people'
import { seedMessages } from './seedMessages'

/** The people who are here from the start. All have the same password, and telephones that count on from +8613800000001. */
export const SEEDED_PASSWORD = 'abcd1234'
const FIRST_TELEPHONE = 13_800_000_001
/** The groups are older than what was said in them. */
const LONG_AGO_MS = 90 * 24 * 3600_000
const WOMAN = 0
const MAN = 1

export const FOUNDERS: [name: string, gender: number, motto: string][] = [
  ['陈雨', WOMAN, '把日子过成喜欢的样子'],
  ['林晓峰', MAN, '山野，咖啡，和一点点代码'],
  ['周明远', MAN, '慢慢来，比较快'],
  ['苏晴', WOMAN, '今天也要晒太阳'],
  ['王磊', MAN, '跑步中，稍后回复'],
  ['赵婉婷', WOMAN, '插画约稿请留言'],
  ['李思远', MAN, ''],
  ['何悦', WOMAN, '一只猫的饲养员'],
  ['孙浩然', MAN, '球场见'],
  ['吴静怡', WOMAN, '人间烟火气，最抚凡人心'],
]

/**
 * Each character makes one neighbour, so a new one belongs at the end, where it doesn't move the
 * user ids of the others.
 */
const SURNAMES = '张刘杨黄徐马朱胡郭高罗郑梁谢宋唐许邓冯韩曹曾彭萧蔡潘田董袁于余叶蒋杜苏魏程吕丁沈任姚卢姜崔钟谭陆汪范'
/**
 * Picked in steps of 7, which shares no factor with the 25 names, so 25 neighbours in a row get
 * different ones. The second neighbour, 刘, takes index 7 and becomes 刘晨曦.
 */
const GIVEN = ['子涵', '佳怡', '宇航', '梓萱', '文博', '雅琴', '志强', '晨曦', '建国', '诗雨', '俊杰', '欣然', '海涛', '梦琪', '天宇', '慧敏', '国栋', '若曦', '立新', '小曼', '鹏飞', '丽华', '睿', '芳', '博文']

/**
 * `place` counts from 0, so it is the user id minus 1: place 0 gives the number of user 1.
 */
const telephoneOf = (place: number) => `+86${FIRST_TELEPHONE + place}`
/** Other hands than the first ten fill the big groups. */
const NEIGHBOURS = [...SURNAMES].map((surname, at) => `${surname}${GIVEN[(at * 7) % GIVEN.length]}`)

/** Made once: people with one password may have one salt. */
let password: ReturnType<typeof verifierOf> | undefined

/**
 * The order of the ids decides the roles: the first is the owner, the next `managers` ids are
 * managers, the rest are members. With [2, 1, 4, 5, 9, 10] and 1, user 2 owns the group and user 1
 * manages it.
 */
function makeGroup(name: string, notice: string, [owner, ...others]: number[], managers: number): void {
  const createtime = Date.now() - LONG_AGO_MS
  const group = groups.add({ uid: owner, name, notice, state: 0, allowjoin: 0, createtime })
  members.add({ groupId: group.id, uid: owner, alias: '', type: OWNER, createtime })
  others.forEach((uid, at) => members.add({ groupId: group.id, uid, alias: '', type: at < managers ? MANAGER : MEMBER, createtime }))
}

function makeCompany(): void {
  const { id: organizationId } = organizations.add({ name: '木兰科技' })
  const teams: [name: string, people: number[], title: string][] = [
    ['产品部', [1, 4, 12, 13], '产品经理'],
    ['研发部', [2, 3, 7, 14, 15, 16], '工程师'],
    ['设计部', [6, 17], '设计师'],
  ]
  for (const [name, people, title] of teams) {
    const department = departments.add({ organizationId, parentId: 0, name, leaderUid: people[0] })
    // Place 0 is falsy, so the first person, who is also the department's leader, gets a title
    // made from its name. In 产品部, user 1 becomes 产品部负责人, and users 4, 12 and 13 become 产品经理.
    people.forEach((uid, at) => departmentMembers.add({ uid, departmentId: department.id, organizationId, title: at ? title : `${name}负责人` }))
  }
}

function makeOfficials(): void {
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
    greet: '你好，周末想去哪里走走？',
    webhook: '',
    website: '',
  })
  const menus: [number, string, string][] = [[team.id, '新功能', '最近有什么新功能？'], [team.id, '意见反馈', '我想提一个建议'], [city.id, '本周路线', '本周路线']]
  menus.forEach(([serverId, name, content], sort) => officialMenus.add({ serverId, parentId: 0, name, sort, type: 0, content }))
  FOUNDERS.forEach((_, at) => follows.add({ uid: at + 1, serverId: team.id }))
  follows.add({ uid: 1, serverId: city.id })
}

/** Accounts elsewhere: of a user who has bound it, of one who hasn't, and of somebody who isn't here yet. */
async function makePartners(): Promise<void> {
  // The last value is the id of the bound user, or 0 for none. 林晓峰 has the telephone number of
  // user 2 here, but is still unbound.
  const accounts: ['kvt' | 'qv', string, string, string, number][] = [
    ['kvt', 'KM100001', '陈雨', telephoneOf(0), 1],
    ['kvt', 'KM100002', '林晓峰', telephoneOf(1), 0],
    ['kvt', 'JX200001', '顾南', '+8613900000001', 0],
    ['qv', 'KM300001', '陈雨', telephoneOf(0), 1],
    ['qv', 'KM300002', '温言', '+8613900000002', 0],
  ]
  // Promise.all keeps the order, so verifiers[at] belongs to accounts[at].
  const verifiers = await Promise.all(accounts.map(([, username]) => verifierOf(SEEDED_PASSWORD, username)))
  accounts.forEach(([platform, username, name, telephone, uid], at) =>
    partners.add({ platform, username, name, telephone, uid, verifier: verifiers[at], autoDays: uid ? 180 : 0, convertNum: uid ? 1280 : 0 }))
}

/** Empties the world and fills it anew. */
export async function seedWorld(): Promise<void> {
  // Awaited before the world is cleared: from there up to makePartners nothing waits, so no other
  // request can run while users and groups are half filled. The variable keeps the promise itself,
  // so a second call shares it even while it is pending.
  const verifier = await (password ??= verifierOf(SEEDED_PASSWORD, ''))
  clearWorld()
  const people = [...FOUNDERS, ...NEIGHBOURS.map((name, at): typeof FOUNDERS[number] => [name, at % 2, ''])]
  people.forEach(([name, gender, motto], at) => {
    // Portraits count from 1, so none is 0; settlersAround passes over users whose portrait is
    // falsy.
    const user = addUser({ name, gender, motto, telephone: telephoneOf(at), portrait: at + 1, isVip: at === 0 })
    setPassword(user.id, verifier)
  })

  // Pairs each founder only with those before them, so every pair is befriended once: 45 calls for
  // ten founders.
  FOUNDERS.forEach((_, at) => FOUNDERS.slice(0, at).forEach((_, other) => befriend(at + 1, other + 1)))
  befriend(1, 12)
  befriend(1, 20)
  makeCompany()
  // The order of the three groups matters, because seedMessages addresses them as 1, 2 and 3.
  makeGroup('周末爬山小分队', '周六早上七点，西门地铁站集合', [2, 1, 4, 5, 9, 10], 1)
  makeGroup('木兰产品讨论', '', [1, 2, 3, 4, 6, 7, 12, 13, 14], 2)
  // Puts founders before neighbours; the sort is stable, so both parts keep the reversed order.
  // With ids listed upwards this gives 10, 9 and so on to 1, then the neighbours: user 10 owns the
  // group, and 9, 8 and 7 manage it.
  makeGroup('青禾小区邻里群', '有事群里说，请勿发广告。快递代收请联系物业前台。', users.all().map(user => user.id).reverse().sort((one, other) => Number(one > 10) - Number(other > 10)), 3)
  makeOfficials()
  await makePartners()
  // Comes after the people and groups, because a group message looks up its sender's name and the
  // group's members.
  seedMessages()
}
