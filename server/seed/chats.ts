import type { Content } from './contents'
import { createContactMessageContent, createPhotoMessageContent, createPlaceMessageContent, createStickerMessageContent } from './contents'

export type Line = [minutesAgo: number, from: number, content: Content]

export interface Chat {
  /** Whose chat this is: the ids of two users, or of a group */
  between: [number, number] | { group: number }
  lines: Line[]
}

export const getChatsToSeed = (): Chat[] => [
  { between: [1, 2], lines: [
    [1502, 2, '周六去爬山吗？天气预报说是晴天'],
    [1498, 1, '去！几点出发'],
    [1497, 2, '七点西门地铁站，早点上山人少'],
    [1496, 2, createPlaceMessageContent('灵隐寺', '法云弄1号', 30.2422, 120.1014)],
    [1490, 1, '好，我带点水果和面包'],
    [1489, 2, '那我负责咖啡'],
    [1470, 1, createStickerMessageContent('收到')],
    [180, 2, createPhotoMessageContent('autumn', 6)],
    [179, 2, '上次路过拍的，这周应该更好看'],
    [62, 2, '对了，上次说的那家书店，周日一起去看看？'],
    [41, 2, '他们下午有个小型分享会，讲城市里的树'],
    [12, 2, '我先把票订上，你想好告诉我就行'],
  ] },
  { between: [1, 4], lines: [
    [190, 1, '首页那版我看完了，整体很清爽'],
    [180, 4, '原型我改好了，你有空帮我看一眼'],
  ] },
  { between: [1, 6], lines: [[330, 1, '不急，慢慢画'], [320, 6, '头像画好啦，明天发你']] },
  { between: [1, 8], lines: [[2900, 8, '猫粮到了，谢谢你的推荐！'], [2895, 8, createStickerMessageContent('干饭')], [2890, 1, '哈哈，它喜欢就好']] },
  { between: [1, 5], lines: [[1620, 5, '晨跑队还缺一个人，来不来'], [1610, 1, '我先散步吧{笑哭}'], [1608, 5, '散步也算数']] },
  { between: [1, 10], lines: [[4400, 10, createPhotoMessageContent('noodles', 2)], [4398, 10, '新开的面馆，汤头很正'], [4390, 1, '收藏了，周末去']] },
  { between: [2, 3], lines: [[110, 2, '评审的材料我今晚整理'], [95, 3, '下周的评审改到周三下午']] },
  { between: [2, 5], lines: [[710, 2, '今天跑了吗'], [700, 5, '今天十公里，打卡']] },
  { between: [2, 9], lines: [[500, 9, '周四晚上的场地订到了'], [480, 2, createStickerMessageContent('加油')]] },
  { between: [4, 6], lines: [[260, 4, createContactMessageContent(7, '李思远')], [259, 4, '图标的事可以直接找思远'], [240, 6, '好嘞，谢谢{爱你}']] },
  { between: { group: 1 }, lines: [
    [1440, 4, createPhotoMessageContent('hills', 4)],
    [1436, 10, '这也太美了吧'],
    [300, 2, '明早七点集合，记得穿防滑的鞋'],
    [290, 5, '收到，我带登山杖'],
    [288, 9, createStickerMessageContent('加油')],
    [25, 10, '有人要拼车吗？我这边还有两个位置'],
  ] },
  { between: { group: 2 }, lines: [
    [420, 6, '新图标放在共享文件夹了'],
    [400, 4, '新版聊天页的反馈整理好了'],
    [130, 3, '今天下午四点过一下排期'],
  ] },
  { between: { group: 3 }, lines: [
    [1300, 20, '三号楼电梯今天检修，大家走二号楼连廊'],
    [820, 44, '楼下水果店今天橙子很甜'],
    [818, 44, createPhotoMessageContent('fruit', 5)],
    [75, 31, '谁家的橘猫跑到花坛了？'],
    [70, 8, '是我家的！马上来'],
  ] },
  { between: { group: 4 }, lines: [
    [2100, 1, '这个月读《城市里的树》，月底聊一聊'],
    [2090, 8, createPhotoMessageContent('books', 3)],
    [2080, 3, '已经看到第三章了，写得真好'],
  ] },
  { between: { group: 5 }, lines: [[560, 9, '周四晚八点，两片场地'], [540, 7, '算我一个'], [538, 5, '+1']] },
]

/** Messages with their answers, for pairs of users who have no recent chat */
export const SMALL_TALK: [one: string, other: string][] = [
  ['上次借你的书看完了，改天还你', '不急，喜欢就多看两天'],
  ['生日快乐！', '谢谢谢谢，改天请你喝咖啡'],
  ['听说你搬家了？', '对，离公司近多了'],
  ['那家店还开着吗', '开着，周一休息'],
  ['路上堵车，晚到十分钟', '没事，我也刚出门'],
  ['照片发我一份呀', '晚上回家就发'],
  ['最近忙什么呢', '在学做菜，进步神速{偷笑}'],
  ['周末看展吗', '好呀，几点'],
  ['谢谢你上次帮忙', '小事{握手}'],
]
