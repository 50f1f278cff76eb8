/*
 * Turns a fixed table of stories into moments with likes, comments and replies. Each story is
 * dated backwards from the current clock, so the feed looks recent whenever the world is seeded.
 * The moment is stored first, because its id goes into each like and comment that follows. User
 * ids are written into the table by hand and not looked up, so they depend on the order in which
 * people are seeded.
 */
import type { SceneName } from '../pictures/scenes'
import { scaleImage } from '@/common/scaleImage'
import { COMMENT, LIKE, MOMENT_TYPE, REPLY, VISIBLE_TO_FRIENDS } from '@/wire/moment'
import { now } from '../clock'
import { createScenePictureName } from '../pictures/defaultPicture'
import { momentEntries, moments } from '../world/moments'

const HOUR = 3_600_000

interface Story {
  /**
   * Age of the moment, and also the base of its picture seeds.
   */
  hoursAgo: number
  by: number
  text: string
  pictures?: SceneName[]
  /**
   * An empty address is replaced by the name, as for 西湖.
   */
  place?: [name: string, address: string, lng: number, lat: number]
  likes?: number[]
  /** A comment with a third value is a reply: `to` is the index of the comment that it answers. */
  comments?: [uid: number, text: string, to?: number][]
}

const STORIES: Story[] = [
  { hoursAgo: 2, by: 2, text: '今天的山顶没有云，能看到很远。', pictures: ['hills', 'hills', 'coffee', 'hills'], place: ['灵隐寺', '法云弄1号', 120.1014, 30.2403], likes: [1, 4, 5, 10], comments: [[5, '下次叫上我！'], [2, '周六就去，七点集合', 0], [1, '照片好好看{鼓掌}']] },
  { hoursAgo: 5, by: 8, text: '它又睡在键盘上了，今天的工作到此为止。', pictures: ['books'], likes: [1, 6], comments: [[6, '可以给它画一张吗'], [8, '当然可以！', 0]] },
  { hoursAgo: 9, by: 4, text: '晒太阳是免费的。', likes: [1, 2, 3] },
  { hoursAgo: 22, by: 6, text: '接了两个月的绘本终于交稿，放几张草图。', pictures: ['field', 'autumn', 'sea', 'plant', 'city', 'fruit'], likes: [1, 2, 3, 4, 8, 10], comments: [[10, '恭喜恭喜！']] },
  { hoursAgo: 30, by: 5, text: '晨跑十公里，打卡。', pictures: ['shoes', 'field'], place: ['西湖', '', 120.1485, 30.2422], likes: [9] },
  { hoursAgo: 49, by: 1, text: '把阳台收拾成了想要的样子。', pictures: ['plant', 'plant', 'lamp'], likes: [2, 4, 8], comments: [[8, '求花盆链接'], [4, '周末来喝茶']] },
  { hoursAgo: 70, by: 10, text: '巷子口的面馆开了三十年，老板说明年就退休了。\n大家有空去吃一碗吧。', pictures: ['noodles'], likes: [1, 2, 5, 6], comments: [[1, '从小吃到大的味道']] },
  { hoursAgo: 96, by: 3, text: '慢慢来，比较快。', likes: [1] },
  { hoursAgo: 130, by: 9, text: '三分绝杀，可惜没有录下来。', comments: [[5, '没有录像等于没有发生{偷笑}']] },
  { hoursAgo: 190, by: 1, text: '一个人的旅行。', pictures: ['sea', 'sea', 'city', 'coffee', 'autumn', 'noodles', 'hills', 'fruit', 'sea'], likes: [2, 6, 8, 10] },
  { hoursAgo: 400, by: 2, text: '雨后的城市像洗过一遍。', pictures: ['city', 'autumn'], likes: [1, 3] },
  { hoursAgo: 800, by: 1, text: '新的一个月，继续读书、散步、早点睡。', likes: [4] },
]

/** Width and height of the seeded pictures, in pixels */
const [ow, oh] = [960, 720]
const { width: tw, height: th } = scaleImage(ow, oh)

function pictureOf(scene: SceneName, seed: number) {
  const image = createScenePictureName(scene, seed)
  return { bucket: 'album', image, thumb: image, ow, oh, tw, th }
}

function addMoment({ hoursAgo, by, text, pictures = [], place, likes = [], comments = [] }: Story): void {
  const createTime = now() - hoursAgo * HOUR
  // Adding the position gives repeated scenes different seeds: the three `hills` of the first
  // story get 2, 3 and 5.
  const media = pictures.map((scene, at) => pictureOf(scene, hoursAgo + at))
  // With two or more pictures the type lookup runs past its list and falls back to the plural
  // type. One picture is stored as a bare object, several as an array.
  const { id: momentId } = moments.add({
    uid: by,
    text,
    type: [MOMENT_TYPE.text, MOMENT_TYPE.picture][media.length] ?? MOMENT_TYPE.pictures,
    content: media.length ? JSON.stringify(media.length > 1 ? media : media[0]) : undefined,
    metadata: JSON.stringify({ device: '', location: {} }),
    visibleType: VISIBLE_TO_FRIENDS,
    visibleList: [],
    ...place && { addressName: place[0], address: place[1] || place[0], lng: place[2], lat: place[3] },
    createTime,
  })
  // Entries follow the moment at intervals of six minutes. The first story has four likes and
  // three comments, so the last comes after 42 minutes, well within its age of two hours. More
  // than ten entries per hour of age would lie in the future.
  const enter = (at: number, fields: { uid: number, type: number, content?: string, parentId?: number }) =>
    momentEntries.add({ ...fields, momentId, deleted: false, createTime: createTime + (at + 1) * HOUR / 10 }).id
  likes.forEach((uid, at) => enter(at, { uid, type: LIKE }))
  const ids: number[] = []
  // A reply finds its parent's id in `ids`, so it must come after the comment it answers. The test
  // is against undefined because 0 is a valid index.
  for (const [uid, content, to] of comments)
    ids.push(enter(likes.length + ids.length, to === undefined ? { uid, type: COMMENT, content } : { uid, type: REPLY, content, parentId: ids[to] }))
}

export function seedMoments(): void {
  STORIES.forEach(addMoment)
}
