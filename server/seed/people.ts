import type { User } from '../world/people'
import { addUser } from '../signIn/accounts'
import { createVerifierFromPassword } from '../signIn/passwords'
import { setPassword } from '../world/passwords'
import { befriend, users } from '../world/people'

/** The password of all seeded users. Their telephone numbers start at +8613800000001. */
export const SEEDED_PASSWORD = 'abcd1234'
const FIRST_TELEPHONE = 13_800_000_001
const WOMAN = 0
const MAN = 1

/** The ten main users. They have different badges, to try out how each looks. */
export const MAIN_USERS: [name: string, gender: number, motto: string, more?: Partial<User>][] = [
  ['陈雨', WOMAN, '把日子过成喜欢的样子', { isVip: true, userBoundType: 'kvt', imGrade: 18, gyDonateAmount: 520 }],
  ['林晓峰', MAN, '山野，咖啡，和一点点代码', { imGrade: 6 }],
  ['周明远', MAN, '慢慢来，比较快', { isVip: true, userBoundType: 'qvpl' }],
  ['苏晴', WOMAN, '今天也要晒太阳', { imGrade: 32, gyDonateAmount: 66 }],
  ['王磊', MAN, '跑步中，稍后回复'],
  ['赵婉婷', WOMAN, '插画约稿请留言', { isVip: true, userBoundType: 'kvt', imGrade: 45 }],
  ['李思远', MAN, ''],
  ['何悦', WOMAN, '一只猫的饲养员', { gyDonateAmount: 1200 }],
  ['孙浩然', MAN, '球场见', { imGrade: 11 }],
  ['吴静怡', WOMAN, '人间烟火气，最抚凡人心', { isVip: true, userBoundType: 'kvt' }],
]

const SURNAMES = '张刘杨黄徐马朱胡郭高罗郑梁谢宋唐许邓冯韩曹曾彭萧蔡潘田董袁于余叶蒋杜苏魏程吕丁沈任姚卢姜崔钟谭陆汪范'
const GIVEN = ['子涵', '佳怡', '宇航', '梓萱', '文博', '雅琴', '志强', '晨曦', '建国', '诗雨', '俊杰', '欣然', '海涛', '梦琪', '天宇', '慧敏', '国栋', '若曦', '立新', '小曼', '鹏飞', '丽华', '睿', '芳', '博文']

export const seededTelephone = (place: number) => `+86${FIRST_TELEPHONE + place}`
/** Names of the other seeded users, who fill the large groups */
const NEIGHBOURS = [...SURNAMES].map((surname, at) => `${surname}${GIVEN[(at * 7) % GIVEN.length]}`)

const FEMALE_NAMES = /佳怡|梓萱|雅琴|诗雨|欣然|梦琪|慧敏|若曦|小曼|丽华|芳|子涵|晨曦/

const MOTTOS = ['', '平安喜乐', '种花养草，读书喝茶', '', '热爱可抵岁月漫长', '在路上', '早睡早起', '', '努力生活中', '一期一会', '', '认真吃饭']

let passwordVerifier: ReturnType<typeof createVerifierFromPassword> | undefined
/** Returns the hash of the seeded password. Hashing is slow, so all seeded users share one hash with its salt. */
export const seededPasswordVerifier = () => passwordVerifier ??= createVerifierFromPassword(SEEDED_PASSWORD, '')

export async function seedPerson(fields: Partial<User> & Pick<User, 'name'>): Promise<Readonly<User>> {
  const verifier = await seededPasswordVerifier()
  const place = users.size
  const user = addUser({ telephone: seededTelephone(place), portrait: place + 1, ...fields })
  setPassword(user.id, verifier)
  return user
}

export async function seedPeople(): Promise<void> {
  for (const [name, gender, motto, more] of MAIN_USERS)
    await seedPerson({ name, gender, motto, ...more })
  for (const [at, name] of NEIGHBOURS.entries())
    await seedPerson({ name, gender: FEMALE_NAMES.test(name) ? WOMAN : MAN, motto: MOTTOS[(at * 5) % MOTTOS.length] })
  MAIN_USERS.forEach((_, at) => MAIN_USERS.slice(0, at).forEach((_, other) => befriend(at + 1, other + 1)))
  befriend(1, 12)
  befriend(1, 20, '花店老板')
}
