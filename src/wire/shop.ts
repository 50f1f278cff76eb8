import type { Infer, Schema } from '@/common/schema'
import { amount, amountOrZero, flag, id, key, list, longText, name, number, oneOf, optional, record, text } from '@/common/schema'

/** A page of a list from the shop server */
export const shopPage = <Of extends Schema>(of: Of) => record({ records: list(of), total: number, size: number, current: number, pages: number })
export interface ShopPage<T> { records: T[], total: number, size: number, current: number, pages: number }

export const shopTicket = record({ ticket: key, lasts_ms: number })
export type ShopTicket = Infer<typeof shopTicket>

/** The delivery address */
const place = { consignee: name, mobile: text, province: name, city: name, district: name, address: name }
export const deliveryAddress = record({ addressId: id, ...place, isDefault: oneOf([0, 1], 0) })
export type DeliveryAddress = Infer<typeof deliveryAddress>

/** A product in a list */
export const product = record({
  productId: id,
  shopId: number,
  picUrl: text,
  productName: name,
  productPrice: amount,
  scorePrice: amount,
  salesNumber: number,
  /** How many users have added it to their favourites */
  wantProductQuality: number,
  /** 1: on sale */
  productStatus: oneOf([0, 1], 1),
})
export type Product = Infer<typeof product>

export const sku = record({ skuId: id, price: amount, scorePrice: amount, picUrl: text, specValues: list(id) })
export type Sku = Infer<typeof sku>

const specValue = record({ valueId: id, value: name, picUrl: text, remark: name })
export const spec = record({ name, values: list(specValue) })
export type Spec = Infer<typeof spec>

export const goodsDetail = record({
  item: record({
    productId: id,
    shopId: number,
    productName: name,
    picUrl: text,
    /** The shipping costs */
    freeShipping: amount,
    saleVolume: number,
    /** Number of days until it is shipped */
    deliveryTimeType: number,
    productStatus: oneOf([0, 1], 1),
  }),
  picList: list(record({ picUrl: text })),
  attrList: list(record({ attrName: name, attrValue: name })),
  skus: list(sku),
  specs: list(spec),
  descArr: list(text),
})
export type GoodsDetail = Infer<typeof goodsDetail>

/** A shop as shown with its products and in the list of followed shops */
export const shopInfo = record({
  shopId: id,
  shopTitle: name,
  shopLogo: text,
  shopScore: number,
  saleVolume: number,
  fansNumber: number,
  follow: flag,
  /** The user who answers customers */
  userId: optional(id),
})
export type ShopInfo = Infer<typeof shopInfo>

export const followedShop = record({ shopId: id, shopTitle: name, shopLogo: text, followTime: number })
export type FollowedShop = Infer<typeof followedShop>

export const cartItem = record({
  cartId: id,
  productId: id,
  productName: name,
  skuId: number,
  /** The ids of the chosen options, separated by commas */
  valueId: text,
  skuData: name,
  quantity: number,
  productPrice: amount,
  scorePrice: amount,
  picUrl: text,
  shopTitle: name,
  /** 1: available */
  status: number,
  /** Whether the buyer has selected it */
  checked: optional(flag),
})
export type CartItem = Infer<typeof cartItem>
/** `shop` is unique, because several shops may have the same title. */
export type CartItemWithShop = CartItem & { shop: string }

/** The product fields of an order */
const goods = {
  shopId: number,
  shopName: name,
  shopImages: text,
  productId: number,
  productName: name,
  skuImages: text,
  skuInfo: name,
  skuAmount: amount,
  skuScore: amount,
  purchaseQuantity: number,
}

/** A preview of the order for a cart item. Shipping costs aren't included in the total. */
export const orderPreview = record({ ...goods, shippingFee: amountOrZero, totalAmount: amount, scorePrice: amount })
export type ShopOrderPreview = Infer<typeof orderPreview>

/** A step of a parcel's delivery, newest first */
const trackingStep = record({ name, content: name, time: text, isChecked: flag })
export type TrackingStep = Infer<typeof trackingStep>
/** Start or destination of a delivery, in the coordinates of Chinese maps */
const end = record({ name, longitude: number, latitude: number })

export const shopOrder = record({
  orderId: id,
  orderSn: text,
  /** See `SHOP_ORDER_STATUS` */
  orderStatus: number,
  /** See `SHOP_PAY_STATUS` */
  payStatus: number,
  shippingStatus: number,
  commentStatus: number,
  createTime: text,
  updateTime: text,
  ...goods,
  totalAmount: amount,
  scorePrice: amount,
  shippingFee: amountOrZero,
  addressId: number,
  ...place,
  logisticsName: name,
  trackingNo: text,
  /** Whether the points were paid but the money is still due */
  scorePaid: flag,
  /** Whether a refund was ever requested */
  hasAfterSale: flag,
  tracking: list(trackingStep),
  origin: optional(end),
  destination: optional(end),
})
export type ShopOrder = Infer<typeof shopOrder>

export const SHOP_ORDER_STATUS = { unpaid: 0, paid: 1, shipped: 2, cancelled: 3, received: 5 } as const
export const SHOP_PAY_STATUS = { no: 0, yes: 2, afterSale: 3, refunded: 4 } as const
/** How long the seller can respond to a refund request before it is granted automatically */
export const REFUND_DEADLINE_MS = 24 * 3600_000

export const createdOrder = record({ orderId: id, orderSn: text, createTime: text })
export type CreatedOrder = Infer<typeof createdOrder>

export const afterSale = record({
  orderId: id,
  /** See `AFTER_SALE_STATUS` */
  status: number,
  auditTime: text,
  description: text,
  /** The seller's reason for refusing */
  refuseReason: text,
  scorePrice: amount,
  ...goods,
  /** The amount paid in money, including shipping */
  refundAmount: optional(amount),
})
export type AfterSale = Infer<typeof afterSale>
export const AFTER_SALE_STATUS = { filed: 1, waiting: 2, refused: 3, refunded: 6, revoked: 7 } as const

export const reviewType = record({ name, num: number, type: number })
export type ReviewType = Infer<typeof reviewType>

export const goodsReview = record({
  commentId: number,
  avatar: text,
  username: name,
  addTime: text,
  commentRank: number,
  content: text,
  /** Picture URLs separated by commas */
  picUrl: longText,
})
export type GoodsReview = Infer<typeof goodsReview>

export const sellerApplication = record({
  applyId: number,
  /** See `SELLER_APPLICATION_STATUS` */
  status: number,
  /** The user's shop, if any */
  shopId: optional(id),
})
export type SellerApplication = Infer<typeof sellerApplication>
export const SELLER_APPLICATION_STATUS = { free: 0, waiting: 1, refused: 2, approved: 3 } as const

export const applicationDetail = record({
  shopData: record({ shopTitle: name, customerServicePhone: text, description: text }),
  merchantData: record({ province: name, city: name, district: name, detailedAddress: name }),
})
export type ApplicationDetail = Infer<typeof applicationDetail>

/** A product in a live broadcast */
export const liveGoods = record({
  productId: id,
  /** Its permanent number in the broadcast, regardless of the sorting */
  ranking: number,
  image: text,
  isExplaining: flag,
  title: name,
  type: name,
  discounts: list(name),
  price: amount,
  points: amount,
})
export type LiveGoods = Infer<typeof liveGoods>
/** Maximum number of products in a broadcast */
export const MAX_LIVE_GOODS = 100
export const liveGoodsPage = record({ goods: list(liveGoods), sales: amount, orders: number })
export type LiveGoodsPage = Infer<typeof liveGoodsPage>

/** Maximum quantity of a product in one order */
export const MAX_QUANTITY = 999
/** The order type of shop purchases in the money log */
export const GOODS_ORDER = 5

/** The shop's record of a user */
export const shopUser = record({ userId: id, userName: name, avatar: text })
export type ShopUser = Infer<typeof shopUser>
