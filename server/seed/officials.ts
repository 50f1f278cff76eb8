/*
 * Seeds three official accounts with their menus and followers, and supplies the replies that the
 * simulated accounts give. A menu entry of the question type carries a code, and that code comes
 * back to createOfficialAnswer as the content of a `menu` action. Accounts are added before menus
 * and follows, which need their ids.
 */
import type { Official, OfficialMenu } from '../world/officials'
import type { OfficialWebhookReply } from '@/wire/officialAccount'
import { MENU_ENTRY } from '@/wire/officialAccount'
import { createScenePictureName } from '../pictures/defaultPicture'
import { follows, officialMenus, officials } from '../world/officials'
import { MAIN_USERS } from './people'

const TEXT = 0
const ARTICLE = 6

const article = (title: string, content: string, scene: Parameters<typeof createScenePictureName>[0], seed: number): OfficialWebhookReply =>
  ({ format: ARTICLE, title, content, image: `/file/chat-space/${createScenePictureName(scene, seed)}`, link: 'https://example.com/' })

/** The replies of the simulated official accounts, by menu code */
const ANSWERS: Record<string, OfficialWebhookReply> = {
  news: { format: TEXT, content: '聊天记录现在可以按日期查找，点开聊天信息试试。' },
  route: article('沿着河走到日落', '全长6公里，平坦好走，终点有一家热汤面馆。', 'sea', 8),
  weather: { format: TEXT, content: '今天多云，傍晚有微风，适合出门走走{太阳}' },
}

/**
 * A menu code without an entry gets a fallback text. Any other action is answered with an echo of
 * the message, cut to 200 UTF-16 units.
 */
export function createOfficialAnswer({ name }: Readonly<Official>, action: string, content: string): OfficialWebhookReply {
  if (action === 'menu')
    return ANSWERS[content] ?? { format: TEXT, content: '这里暂时没有内容' }
  return { format: TEXT, content: `${name}收到了：“${content.slice(0, 200)}”。我们会尽快回复你。` }
}

type Entry = Pick<OfficialMenu, 'name' | 'type'> & Partial<OfficialMenu> & { children?: Entry[] }

/**
 * Stores each entry before its children, since they need its id as their parent. The top level has
 * parent 0, and `sort` restarts at 0 on every level.
 */
function addMenu(serverId: number, entries: Entry[], parentId = 0): void {
  entries.forEach(({ children = [], ...entry }, sort) => {
    const { id } = officialMenus.add({ content: '', ...entry, serverId, parentId, sort })
    addMenu(serverId, children, id)
  })
}

export function seedOfficials(): void {
  const add = (official: Omit<Official, 'id' | 'webhook'>, answers = true) => {
    const { id } = officials.add({ ...official, webhook: '' })
    // The webhook path contains the account's id, which exists only after adding, hence the second
    // step. With `answers` false the webhook stays empty, as for 青禾社区服务站.
    return officials.change(id, { webhook: answers ? `/micro/answer/${id}` : '' })
  }
  const team = add({
    account: 'mivora',
    name: 'Mivora团队',
    description: '新功能、使用技巧和服务通知',
    greet: '欢迎来到Mivora，有什么想说的都可以告诉我们。',
    website: '',
  })
  const city = add({
    account: 'citylife',
    name: '城市漫游',
    description: '每周一条适合散步的路线',
    sign: 'walk',
    greet: '你好，周末想去哪里走走？',
    website: 'https://example.com/',
  })
  add({ account: 'qinghe', name: '青禾社区服务站', description: '报修、缴费和邻里活动', greet: '您好，这里是青禾社区服务站。', website: '' }, false)

  const { question, page, answer } = MENU_ENTRY
  addMenu(team.id, [
    { name: '新功能', type: question, code: 'news' },
    { name: '帮助', type: page, content: 'search/index' },
    { name: '联系我们', type: answer, content: '直接在这里留言就可以，我们每天都会看。' },
  ])
  addMenu(city.id, [
    { name: '本周路线', type: question, code: 'route' },
    { name: '出门前', type: answer, children: [
      { name: '今天天气', type: question, code: 'weather' },
      { name: '带什么', type: answer, content: '水、帽子和一双舒服的鞋。' },
    ] },
  ])
  // Takes a main user's position plus one as the user id, so these users must be the first ones
  // seeded.
  MAIN_USERS.forEach((_, at) => follows.add({ uid: at + 1, serverId: team.id }))
  follows.add({ uid: 1, serverId: city.id })
}
