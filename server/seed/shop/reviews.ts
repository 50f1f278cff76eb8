/*
 * Builds sample product reviews by arithmetic on product ids, so the same ids give the same
 * pattern of ranks, texts and reviewers. Goods and users have to exist before it runs.
 */
import { now } from '../../clock'
import { users } from '../../world/people'
import { goods } from '../../world/shop/goods'
import { goodsReviews } from '../../world/shop/orders'

const HOUR_MS = 3600_000

const REVIEWS: [rank: number, text: string][] = [
  [5, '收到了，比图片上还好看，做工很细，家里人都说不错。'],
  [5, '第二次回购了，质量一直很稳定，发货也快。'],
  [5, '包装很用心，里面还有一张手写卡片，好感加满。'],
  [4, '整体满意，颜色和页面差不多，物流多等了一天。'],
  [5, '用了一周来评价：好用，推荐。客服回消息也很耐心。'],
  [3, '东西还行，就是比想象中小一点，大家看好尺寸再买。'],
  [5, '送朋友的，她很喜欢！'],
  [4, '性价比可以，细节处理得不错。'],
  [2, '有一点小瑕疵，联系店家补偿了，态度还可以。'],
  [5, '质感很好，放在家里特别搭。'],
  [4, '实物和描述相符，会再来看看别的。'],
  [5, '孩子拿到就不肯放下，值得买。'],
]

/** Gives each product up to five reviews. */
export function seedGoodsReviews(): void {
  const people = users.all().filter(({ id }) => id > 10 && id < 50)
  for (const { id, pictures } of goods.all()) {
    // The count runs from 0 to 5: product 1 gets five reviews, product 6 gets none.
    for (let at = 0; at < (id * 5) % 6; at++) {
      // A step of 5 through 12 entries never repeats a text within one product: product 1 takes
      // entries 3, 8, 1, 6 and 11.
      const [rank, content] = REVIEWS[(id * 3 + at * 5) % REVIEWS.length]
      goodsReviews.add({
        uid: people[(id + at * 7) % people.length].id,
        orderId: 0,
        goodsId: id,
        rank,
        content,
        media: rank === 5 && at % 2 === 0 ? pictures.slice(1, 2 + at % 3) : [],
        createtime: now() - ((id * 37 + at * 211) % 4000 + 2) * HOUR_MS,
      })
    }
  }
}
