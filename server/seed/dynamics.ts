import type { SceneName } from '../pictures/scenes'
import { formatTime } from '@/common/time'
import { drawnPicture } from '../pictures/drawn'
import { dynamicCollects, dynamicLikes, dynamics, EVERYBODY } from '../world/dynamics'
import { foreshows } from '../world/foreshows'
import { relations } from '../world/relations'

const HOUR = 3_600_000
const DAY = 24 * HOUR
const REVIEWED = 1

/** Who posted what, the newest first, with the pictures that belong to it */
const POSTS: [uid: number, text: string, pictures?: SceneName[]][] = [
  [2, '周末的山顶，风是甜的。', ['hills', 'hills', 'field']],
  [6, '新画的秋天，送给每一个早起的人。', ['autumn', 'plant']],
  [1, '把阳台种满，就像住在花园里。', ['plant', 'lamp']],
  [4, '晒了一下午太阳，什么都没有做，真好。'],
  [10, '三十年的老面馆，一碗面还是那个味道。', ['noodles']],
  [1, '今天读到一句话：“慢一点，才看得见路边的花。”'],
  [8, '猫说，这本书它看过了。', ['books']],
  [5, '十公里，配速五分半。明天继续。', ['shoes', 'field']],
  [2, '手冲第一百杯，终于不酸了。', ['coffee']],
  [12, '夜里的城市像打翻的星星。', ['city', 'city']],
  [1, '一个人去看海。', ['sea', 'sea', 'sea']],
  [6, '约稿排到下个月啦，谢谢大家。'],
  [9, '球鞋又磨平了一双。', ['shoes']],
  [20, '今早的花，刚到店。', ['plant', 'fruit', 'plant']],
  [2, '露营第一晚，帐篷外面全是虫鸣。', ['field', 'lamp']],
  [1, '秋天的第一颗柿子。', ['fruit']],
  [3, '慢慢来，比较快。'],
  [4, '云很低，像要掉进杯子里。', ['coffee', 'sea']],
  [1, '下雨天适合把旧照片翻一遍。', ['books', 'city']],
  [7, '第一次自己修好了自行车。'],
  [2, '沿着河骑了四十公里。', ['autumn']],
  [1, '认真吃早饭的人，运气不会差。', ['noodles']],
]

/** Who follows whom: the first two know all sides of it. */
const FOLLOWS: Record<number, number[]> = { 1: [2, 4, 6, 8, 10, 12, 20], 2: [1, 4, 5], 3: [1], 4: [1, 2], 5: [1, 2], 6: [1], 9: [2, 5], 11: [1, 6], 13: [1], 14: [1, 2], 15: [6] }

/** Each post finds its own circle of friends, a larger or a smaller one. */
function mark({ all }: typeof dynamicLikes, share: number): void {
  for (const { id, uid } of dynamics.all()) {
    for (let fan = 1; fan <= 16; fan++) {
      if (fan !== uid && (id * 2 + fan) % 9 < (id % 4 + 1) * share)
        all.add({ uid: fan, dynamicId: id })
    }
  }
}

export function seedDynamics(): void {
  for (const [at, [uid, text, pictures = []]] of [...POSTS.entries()].reverse()) {
    dynamics.add({
      uid,
      text,
      type: pictures.length ? 'image' : 'arr',
      content: pictures.map((scene, place) => `/file/album/${drawnPicture(scene, at * 10 + place)}`),
      state: REVIEWED,
      transpondNum: at % 4,
      visibleType: EVERYBODY,
      userList: [],
      createTime: Date.now() - (at * 9 + 1) * HOUR,
    })
  }
  mark(dynamicLikes, 2)
  mark(dynamicCollects, 0.7)
  for (const [uid, followed] of Object.entries(FOLLOWS))
    followed.forEach(followUid => relations.add({ uid: Number(uid), followUid }))
  const openAt = new Date(Date.now() + DAY).setHours(20, 30, 0, 0)
  foreshows.add({ userId: 6, openRoomTime: formatTime(openAt, 'yyyy-mm-dd hh:MM:ss'), repeatTime: '0', expirationTime: formatTime(openAt + 7 * DAY, 'yyyy-mm-dd hh:MM:ss'), foreshowContent: '一起画一棵秋天的树' })
}
