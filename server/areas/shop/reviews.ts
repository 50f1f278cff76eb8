import type { Routes } from '../../kernel'
import type { Review } from '../../world/shop/orders'
import type { GoodsReview, ReviewType, ShopPage } from '@/wire/shop'
import { toGoodsReview, toShopReplyPage } from '../../shop/format'
import { goodsReviewsOf, reviews } from '../../world/shop/orders'

/** The filters above a list of reviews */
const FILTERS: [name: string, type: number, fits: (review: Readonly<Review>) => boolean][] = [
  ['全部', 0, () => true],
  ['好评', 1, ({ rank }) => rank >= 4],
  ['中评', 2, ({ rank }) => rank === 3],
  ['差评', 3, ({ rank }) => rank <= 2],
  ['有图', 4, ({ media }) => media.length > 0],
]

const newestFirst = (one: Readonly<Review>, other: Readonly<Review>) => other.createtime - one.createtime || other.id - one.id
const SORT_BY_TIME = 1
/** How informative a review is, by pictures and length; the most informative ones come first. */
const informationIn = ({ media, content }: Readonly<Review>) => media.length * 40 + content.length
const mostInformativeFirst = (one: Readonly<Review>, other: Readonly<Review>) => informationIn(other) - informationIn(one) || newestFirst(one, other)

export function goodsReviewsRoutes(route: Routes) {
  route.get('/api/adminComment/listComment', (request): ShopPage<GoodsReview> =>
    toShopReplyPage(goodsReviewsOf(request.fields.number('productId')).sort(mostInformativeFirst), request, one => toGoodsReview(request, one)))

  /** Without a product, counts the reviews of all goods. */
  route.get('/api/commentLabel/comment', ({ fields }): ReviewType[] => {
    const all = fields.has('productId') ? goodsReviewsOf(fields.number('productId')) : reviews.all()
    return FILTERS.map(([name, type, fits]) => ({ name, type, num: all.filter(fits).length }))
  })
  route.post('/api/commentLabel/commentType', (request): ShopPage<GoodsReview> => {
    const { fields } = request
    const [, , fits] = FILTERS.find(([, type]) => type === fields.number('type', 0)) ?? FILTERS[0]
    const all = goodsReviewsOf(fields.number('productId')).filter(fits).sort(fields.number('sortType', 2) === SORT_BY_TIME ? newestFirst : mostInformativeFirst)
    return toShopReplyPage(all, request, one => toGoodsReview(request, one))
  })
}
