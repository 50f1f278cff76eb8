import type { Routes } from '../../kernel'
import type { StoredGoodsReview } from '../../world/shop/orders'
import type { GoodsReview, ReviewType, ShopPage } from '@/wire/shop'
import { toGoodsReview, toRequestedShopPage } from '../../shop/format'
import { goodsReviews, goodsReviewsOf } from '../../world/shop/orders'

/** The filters that the app displays above a list of reviews */
const FILTERS: [name: string, type: number, fits: (review: Readonly<StoredGoodsReview>) => boolean][] = [
  ['全部', 0, () => true],
  ['好评', 1, ({ rank }) => rank >= 4],
  ['中评', 2, ({ rank }) => rank === 3],
  ['差评', 3, ({ rank }) => rank <= 2],
  ['有图', 4, ({ media }) => media.length > 0],
]

const newestFirst = (one: Readonly<StoredGoodsReview>, other: Readonly<StoredGoodsReview>) => other.createtime - one.createtime || other.id - one.id
const SORT_BY_TIME = 1
/** Scores how informative a review is, by the number of pictures and the length of the text. */
const informationScoreOf = ({ media, content }: Readonly<StoredGoodsReview>) => media.length * 40 + content.length
const mostInformativeFirst = (one: Readonly<StoredGoodsReview>, other: Readonly<StoredGoodsReview>) => informationScoreOf(other) - informationScoreOf(one) || newestFirst(one, other)

export function goodsReviewListRoutes(route: Routes) {
  route.get('/api/adminComment/listComment', (request): ShopPage<GoodsReview> =>
    toRequestedShopPage(goodsReviewsOf(request.fields.number('productId')).sort(mostInformativeFirst), request, one => toGoodsReview(request, one)))

  /** Counts the reviews for each filter: those of one product, or of all goods if the request names none. */
  route.get('/api/commentLabel/comment', ({ fields }): ReviewType[] => {
    const all = fields.has('productId') ? goodsReviewsOf(fields.number('productId')) : goodsReviews.all()
    return FILTERS.map(([name, type, fits]) => ({ name, type, num: all.filter(fits).length }))
  })
  route.post('/api/commentLabel/commentType', (request): ShopPage<GoodsReview> => {
    const { fields } = request
    const [, , fits] = FILTERS.find(([, type]) => type === fields.number('type', 0)) ?? FILTERS[0]
    const all = goodsReviewsOf(fields.number('productId')).filter(fits).sort(fields.number('sortType', 2) === SORT_BY_TIME ? newestFirst : mostInformativeFirst)
    return toRequestedShopPage(all, request, one => toGoodsReview(request, one))
  })
}
