import type { Read, Reader } from '@/common/read'
import { extraSum, flag, id, key, list, longText, maybe, name, number, oneOf, record, sum, text } from '@/common/read'

/** How the shop answers with one page of a longer list */
export const shopPage = <Of extends Reader>(of: Of) => record({ records: list(of), total: number, size: number, current: number, pages: number })
export interface ShopPage<T> { records: T[], total: number, size: number, current: number, pages: number }

export const shopTicket = record({ ticket: key, lasts_ms: number })
export type ShopTicket = Read<typeof shopTicket>

/** Where a parcel goes */
const place = { consignee: name, mobile: text, province: name, city: name, district: name, address: name }
export const deliveryAddress = record({ addressId: id, ...place, isDefault: oneOf([0, 1], 0) })
export type DeliveryAddress = Read<typeof deliveryAddress>

/** A product as lists show it */
export const product = record({
  productId: id,
  shopId: number,
  picUrl: text,
  productName: name,
  productPrice: sum,
  scorePrice: sum,
  salesNumber: number,
  /** How many have collected it */
  wantProductQuality: number,
  /** 1: on sale */
  productStatus: oneOf([0, 1], 1),
})
export type Product = Read<typeof product>

export const sku = record({ skuId: id, price: sum, scorePrice: sum, picUrl: text, specValues: list(id) })
export type Sku = Read<typeof sku>

const specValue = record({ valueId: id, value: name, picUrl: text, remark: name })
export const spec = record({ name, values: list(specValue) })
export type Spec = Read<typeof spec>

export const goodsDetail = record({
  item: record({
    productId: id,
    shopId: number,
    productName: name,
    picUrl: text,
    /** What sending it costs */
    freeShipping: sum,
    saleVolume: number,
    /** It leaves within so many days. */
    deliveryTimeType: number,
    productStatus: oneOf([0, 1], 1),
  }),
  picList: list(record({ picUrl: text })),
  attrList: list(record({ attrName: name, attrValue: name })),
  skus: list(sku),
  specs: list(spec),
  descArr: list(text),
})
export type GoodsDetail = Read<typeof goodsDetail>

/** A shop as goods, its own page and those who follow it show it */
export const shopInfo = record({
  shopId: id,
  shopTitle: name,
  shopLogo: text,
  shopScore: number,
  saleVolume: number,
  fansNumber: number,
  follow: flag,
  /** Whom its customers write to */
  userId: maybe(id),
})
export type ShopInfo = Read<typeof shopInfo>

export const followedShop = record({ shopId: id, shopTitle: name, shopLogo: text, followTime: number })
export type FollowedShop = Read<typeof followedShop>

export const cartItem = record({
  cartId: id,
  productId: id,
  productName: name,
  skuId: number,
  /** Of the chosen specification, with commas between them */
  valueId: text,
  skuData: name,
  quantity: number,
  productPrice: sum,
  scorePrice: sum,
  picUrl: text,
  shopTitle: name,
  /** 1: can be bought */
  status: number,
  /** As the buyer has last told the shop */
  checked: maybe(flag),
})
export type CartItem = Read<typeof cartItem>
/** `shop` tells its shop from another one with the same title. */
export type InCart = CartItem & { shop: string }

/** The goods of an order as its card shows them */
const goods = {
  shopId: number,
  shopName: name,
  shopImages: text,
  productId: number,
  productName: name,
  skuImages: text,
  skuInfo: name,
  skuAmount: sum,
  skuScore: sum,
  purchaseQuantity: number,
}

/** What a line of the cart would be as an order. Goods and freight are counted apart. */
export const orderPreview = record({ ...goods, shippingFee: extraSum, totalAmount: sum, scorePrice: sum })
export type ShopOrderPreview = Read<typeof orderPreview>

/** One stop on the way of a parcel, the newest first */
const trackingStep = record({ name, content: name, time: text, isChecked: flag })
export type TrackingStep = Read<typeof trackingStep>
/** One end of the way, in the coordinates of Chinese maps */
const end = record({ name, longitude: number, latitude: number })

export const shopOrder = record({
  orderId: id,
  orderSn: text,
  /** See `ORDER` */
  orderStatus: number,
  /** See `PAID` */
  payStatus: number,
  shippingStatus: number,
  commentStatus: number,
  createTime: text,
  updateTime: text,
  ...goods,
  totalAmount: sum,
  scorePrice: sum,
  shippingFee: extraSum,
  addressId: number,
  ...place,
  logisticsName: name,
  trackingNo: text,
  /** Its points are taken; the money is still to come. */
  scorePaid: flag,
  /** Somebody has asked for the money back, whatever came of it. */
  hasAfterSale: flag,
  tracking: list(trackingStep),
  origin: maybe(end),
  destination: maybe(end),
})
export type ShopOrder = Read<typeof shopOrder>

export const ORDER = { unpaid: 0, paid: 1, shipped: 2, cancelled: 3, received: 5 } as const
export const PAID = { no: 0, yes: 2, afterSale: 3, refunded: 4 } as const
/** So long the seller has to answer who wants his money back; then it is given. */
export const ANSWER_WITHIN_MS = 24 * 3600_000

export const createdOrder = record({ orderId: id, orderSn: text, createTime: text })
export type CreatedOrder = Read<typeof createdOrder>

export const afterSale = record({
  orderId: id,
  /** See `AFTER_SALE` */
  status: number,
  auditTime: text,
  description: text,
  /** Why the seller refuses */
  refuseReason: text,
  scorePrice: sum,
  ...goods,
  /** All that was paid in money, freight too */
  refundAmount: maybe(sum),
})
export type AfterSale = Read<typeof afterSale>
export const AFTER_SALE = { filed: 1, waiting: 2, refused: 3, refunded: 6, revoked: 7 } as const

export const reviewType = record({ name, num: number, type: number })
export type ReviewType = Read<typeof reviewType>

export const goodsReview = record({
  commentId: number,
  avatar: text,
  username: name,
  addTime: text,
  commentRank: number,
  content: text,
  /** Addresses with commas between them */
  picUrl: longText,
})
export type GoodsReview = Read<typeof goodsReview>

export const sellerApplication = record({
  applyId: number,
  /** See `APPLICATION` */
  status: number,
  /** Of who has one, whichever way he came to it */
  shopId: maybe(id),
})
export type SellerApplication = Read<typeof sellerApplication>
export const APPLICATION = { free: 0, waiting: 1, refused: 2, approved: 3 } as const

export const applicationDetail = record({
  shopData: record({ shopTitle: name, customerServicePhone: text, description: text }),
  merchantData: record({ province: name, city: name, district: name, detailedAddress: name }),
})
export type ApplicationDetail = Read<typeof applicationDetail>

/** Goods of an anchor's broadcast */
export const liveGoods = record({
  productId: id,
  /** Its number in the broadcast, which it keeps wherever it stands */
  ranking: number,
  image: text,
  isExplaining: flag,
  title: name,
  type: name,
  discounts: list(name),
  price: sum,
  points: sum,
})
export type LiveGoods = Read<typeof liveGoods>
/** So many goods a broadcast shows at most. */
export const MOST_LIVE_GOODS = 100
export const liveGoodsPage = record({ goods: list(liveGoods), sales: sum, orders: number })
export type LiveGoodsPage = Read<typeof liveGoodsPage>

/** More pieces at once are no purchase. */
export const MOST_PIECES = 999
/** Goods among the orders that are paid in money */
export const GOODS_ORDER = 5

/** A user as the shop knows them */
export const shopUser = record({ userId: id, userName: name, avatar: text })
export type ShopUser = Read<typeof shopUser>
