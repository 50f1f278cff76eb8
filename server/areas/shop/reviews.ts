import type { Routes } from '../../kernel'
import type { Review } from '../../world/shop/orders'
import type { GoodsReview, ReviewType, ShopPage } from '@/wire/shop'
import { pageOf, reviewOf } from '../../shop/answers'
import { reviews, reviewsOf } from '../../world/shop/orders'

/** What a list of reviews can be narrowed to */
const KINDS: [name: string, type: number, fits: (review: Readonly<Review>) => boolean][] = [
  ['全部', 0, () => true],
  ['好评', 1, ({ rank }) => rank >= 4],
  ['中评', 2, ({ rank }) => rank === 3],
  ['差评', 3, ({ rank }) => rank <= 2],
  ['有图', 4, ({ media }) => media.length > 0],
]

const newestFirst = (one: Readonly<Review>, other: Readonly<Review>) => other.createtime - one.createtime || other.id - one.id
const NEWEST = 1
/** What tells most comes first: pictures, then words. */
const weight = ({ media, content }: Readonly<Review>) => media.length * 40 + content.length
const fullestFirst = (one: Readonly<Review>, other: Readonly<Review>) => weight(other) - weight(one) || newestFirst(one, other)

export function goodsReviews(route: Routes) {
  route.get('/api/adminComment/listComment', (call): ShopPage<GoodsReview> =>
    pageOf(reviewsOf(call.fields.number('productId')).sort(fullestFirst), call, one => reviewOf(call, one)))

  /** Without a product the counts are those of the whole shop server. */
  route.get('/api/commentLabel/comment', ({ fields }): ReviewType[] => {
    const all = fields.has('productId') ? reviewsOf(fields.number('productId')) : reviews.all()
    return KINDS.map(([name, type, fits]) => ({ name, type, num: all.filter(fits).length }))
  })
  route.post('/api/commentLabel/commentType', (call): ShopPage<GoodsReview> => {
    const { fields } = call
    const [, , fits] = KINDS.find(([, type]) => type === fields.number('type', 0)) ?? KINDS[0]
    const all = reviewsOf(fields.number('productId')).filter(fits).sort(fields.number('sortType', 2) === NEWEST ? newestFirst : fullestFirst)
    return pageOf(all, call, one => reviewOf(call, one))
  })
}
