import type { SceneName } from '../pictures/scenes'
import { copyFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { INTERACTION, INTERACTION_PART } from '@/wire/interaction'
import { now } from '../clock'
import { filesFolder, storeOrReplaceFile } from '../files/store'
import { createScenePictureName } from '../pictures/defaultPicture'
import { comments } from '../world/dynamicComments'
import { dynamicCollects, dynamicLikes, dynamics, EVERYBODY, REVIEWED } from '../world/dynamics'
import { interactions } from '../world/interactions'
import { userFollows } from '../world/userFollows'

const HOUR = 3_600_000

/** Seeded short posts, latest first, with the scenes on their pictures */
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

/** Seeded short posts with a video from the folder `videos`; `at` is their age in hours. */
const VIDEOS: [uid: number, text: string, film: string, poster: [SceneName, number], at: number][] = [
  [6, '闭上眼睛，听一听海。', 'sea', ['sea', 31], 2],
  [2, '今晚的风，和今晚的灯。', 'city', ['city', 12], 30],
  [4, '花田里站了十分钟。', 'field', ['field', 5], 70],
]

const COMMENTS: [uid: number, text: string, replies?: [uid: number, text: string][]][] = [
  [4, '拍得真好，想去！', [[2, '下次一起呀'], [1, '算我一个']]],
  [6, '这个颜色太温柔了'],
  [1, '收藏了，周末照着走一遍', [[2, '记得早点出门']]],
  [5, '看着就舒服'],
  [12, '哈哈哈哈，同感'],
]

/** The ids of the users whom each user follows. Some follows are mutual and some aren't, to try out both. */
const FOLLOWS: Record<number, number[]> = { 1: [2, 4, 6, 8, 10, 12, 20], 2: [1, 4, 5], 3: [1], 4: [1, 2], 5: [1, 2], 6: [1], 9: [2, 5], 11: [1, 6], 13: [1], 14: [1, 2], 15: [6] }

/** Gives the posts different numbers of likes or saves. */
function addLikesOrSaves({ all }: typeof dynamicLikes, share: number): void {
  for (const { id, uid } of dynamics.all()) {
    for (let fan = 1; fan <= 16; fan++) {
      if (fan !== uid && (id * 2 + fan) % 9 < (id % 4 + 1) * share)
        all.add({ uid: fan, dynamicId: id })
    }
  }
}

function seedVideos(): void {
  for (const [uid, text, film, poster, hours] of VIDEOS) {
    const [path, name] = [join(filesFolder(), `arriving-${film}`), `${film}.mp4`]
    copyFileSync(new URL(`videos/${name}`, import.meta.url), path)
    storeOrReplaceFile({ path, type: 'video/mp4', size: statSync(path).size }, 'album', name, { id: uid })
    dynamics.add({
      uid,
      text,
      type: 'video',
      content: [JSON.stringify({ video: `/file/album/${name}`, path: `/file/album/${createScenePictureName(...poster)}` })],
      state: REVIEWED,
      transpondNum: 1,
      visibleType: EVERYBODY,
      userList: [],
      createTime: now() - hours * HOUR,
    })
  }
}

/** Gives most posts a few comments, and notifies their authors. */
function seedComments(): void {
  for (const { id, createTime, uid: author } of dynamics.all()) {
    COMMENTS.slice(id % 3, id % 3 + id % 4).forEach(([uid, content, replies = []], at) => {
      const parent = comments.add({ uid, dynamicId: id, content, createTime: createTime + (at + 1) * HOUR / 4 })
      replies.forEach(([uid, content]) => comments.add({ uid, dynamicId: id, parentId: parent.id, content, createTime: createTime + (at + 2) * HOUR / 4 }))
      if (uid !== author)
        interactions.add({ uid: author, from: uid, type: INTERACTION.received, childType: INTERACTION_PART.onPost, dynamicId: id, commentId: parent.id, commentContent: content, createTime: parent.createTime })
    })
  }
}

export function seedDynamicsAndFollows(): void {
  for (const [at, [uid, text, pictures = []]] of [...POSTS.entries()].reverse()) {
    dynamics.add({
      uid,
      text,
      type: pictures.length ? 'image' : 'arr',
      content: pictures.map((scene, place) => `/file/album/${createScenePictureName(scene, at * 10 + place)}`),
      state: REVIEWED,
      transpondNum: at % 4,
      cityName: at % 3 ? undefined : '杭州市',
      visibleType: EVERYBODY,
      userList: [],
      createTime: now() - (at * 9 + 1) * HOUR,
    })
  }
  seedVideos()
  seedComments()
  addLikesOrSaves(dynamicLikes, 2)
  addLikesOrSaves(dynamicCollects, 0.7)
  for (const [uid, followed] of Object.entries(FOLLOWS))
    followed.forEach(followUid => userFollows.add({ uid: Number(uid), followUid }))
}
