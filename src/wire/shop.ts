import type { Infer, Schema } from '@/common/schema'
import { amount, amountOrZero, flag, id, key, list, longText, name, number, oneOfOrDefault, optional, record, text } from '@/common/schema'

/** Creates the schema for a page of a list from the shop server. `of` is the schema of the list's entries. */
export const createShopPageSchema = <Of extends Schema>(of: Of) => record({ records: list(of), total: number, size: number, current: number, pages: number })
export interface ShopPage<T> { records: T[], total: number, size: number, current: number, pages: number }

export const shopTicket = record({ ticket: key, lasts_ms: number })
export type ShopTicket = Infer<typeof shopTicket>

/** The fields of a delivery address, also copied into each order */
const addressFields = { consignee: name, mobile: text, province: name, city: name, district: name, address: name }
export const deliveryAddress = record({ addressId: id, ...addressFields, isDefault: oneOfOrDefault([0, 1], 0) })
export type DeliveryAddress = Infer<typeof deliveryAddress>

/** The `productStatus` of products on sale */
export const ON_SALE = 1

/** A product as shown in lists, for example in search results */
export const product = record({
  productId: id,
  shopId: number,
  picUrl: text,
  productName: name,
  productPrice: amount,
  scorePrice: amount,
  salesNumber: number,
  /** How many users have saved the product as a favourite */
  wantProductQuality: number,
  /** `ON_SALE` or 0 */
  productStatus: oneOfOrDefault([0, 1], 1),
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
    /** What shipping the product costs; 0 if it is free */
    freeShipping: amount,
    saleVolume: number,
    /** Within how many days the seller ships the product */
    deliveryTimeType: number,
    productStatus: oneOfOrDefault([0, 1], 1),
  }),
  picList: list(record({ picUrl: text })),
  attrList: list(record({ attrName: name, attrValue: name })),
  skus: list(sku),
  specs: list(spec),
  descArr: list(text),
})
export type GoodsDetail = Infer<typeof goodsDetail>

/** A shop as shown on its own page and with its products */
export const shopInfo = record({
  shopId: id,
  shopTitle: name,
  shopLogo: text,
  shopScore: number,
  saleVolume: number,
  fansNumber: number,
  follow: flag,
  /** The user who owns the shop and answers its customers */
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
  /** The ids of the chosen options of the product, such as its colour, separated by commas */
  valueId: text,
  skuData: name,
  quantity: number,
  productPrice: amount,
  scorePrice: amount,
  picUrl: text,
  shopTitle: name,
  /** 1: the item can be ordered, 0: it is no longer available. */
  status: number,
  /** Whether the buyer has ticked the item in the cart, in order to buy it */
  checked: optional(flag),
})
export type CartItem = Infer<typeof cartItem>
/** A cart item with a unique key of its shop. Titles can't tell shops apart, because several may have the same one. */
export type CartItemWithShop = CartItem & { shop: string }

/** The fields of an order that describe its shop and product */
const goodsFields = {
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

/** What buying a product or cart item would cost. `totalAmount` doesn't include the shipping costs. */
export const orderPreview = record({ ...goodsFields, shippingFee: amountOrZero, totalAmount: amount, scorePrice: amount })
export type ShopOrderPreview = Infer<typeof orderPreview>

/** A step in the delivery of a parcel. Lists start with the latest one. */
const trackingStep = record({ name, content: name, time: text, isChecked: flag })
export type TrackingStep = Infer<typeof trackingStep>
/** Where a parcel starts or arrives. Its position is in the coordinates of Chinese maps. */
const parcelPlace = record({ name, longitude: number, latitude: number })

export const shopOrder = record({
  orderId: id,
  orderSn: text,
  /** The state of the order, one of `SHOP_ORDER_STATUS` */
  orderStatus: number,
  /** The state of the order's payment, one of `SHOP_PAY_STATUS` */
  payStatus: number,
  shippingStatus: number,
  commentStatus: number,
  createTime: text,
  updateTime: text,
  ...goodsFields,
  totalAmount: amount,
  scorePrice: amount,
  shippingFee: amountOrZero,
  addressId: number,
  ...addressFields,
  logisticsName: name,
  trackingNo: text,
  /** Whether the buyer has paid the part of the price that is due in points */
  scorePaid: flag,
  /** Whether the buyer has ever requested a refund for the order */
  hasAfterSale: flag,
  tracking: list(trackingStep),
  origin: optional(parcelPlace),
  destination: optional(parcelPlace),
})
export type ShopOrder = Infer<typeof shopOrder>

export const SHOP_ORDER_STATUS = { unpaid: 0, paid: 1, shipped: 2, cancelled: 3, received: 5 } as const
export const SHOP_PAY_STATUS = { no: 0, yes: 2, afterSale: 3, refunded: 4 } as const
/** How long the seller can answer a refund request. After that, the buyer gets the refund automatically. */
export const REFUND_DEADLINE_MS = 24 * 3600_000

export const createdOrder = record({ orderId: id, orderSn: text, createTime: text })
export type CreatedOrder = Infer<typeof createdOrder>

export const afterSale = record({
  orderId: id,
  /** The state of the refund request, one of `AFTER_SALE_STATUS` */
  status: number,
  auditTime: text,
  description: text,
  /** Why the seller has refused the refund */
  refuseReason: text,
  scorePrice: amount,
  ...goodsFields,
  /** The money to refund, including the shipping costs */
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
  /** URLs of the pictures and videos in the review, separated by commas */
  picUrl: longText,
})
export type GoodsReview = Infer<typeof goodsReview>

export const sellerApplication = record({
  applyId: number,
  /** The state of the user's application to open a shop, one of `SELLER_APPLICATION_STATUS` */
  status: number,
  /** The id of the user's own shop; missing if there is none */
  shopId: optional(id),
})
export type SellerApplication = Infer<typeof sellerApplication>
export const SELLER_APPLICATION_STATUS = { free: 0, waiting: 1, refused: 2, approved: 3 } as const

export const applicationDetail = record({
  shopData: record({ shopTitle: name, customerServicePhone: text, description: text }),
  merchantData: record({ province: name, city: name, district: name, detailedAddress: name }),
})
export type ApplicationDetail = Infer<typeof applicationDetail>

/** A product that an anchor sells in live broadcasts */
export const liveGoods = record({
  productId: id,
  /** The product's number in the anchor's list, which stays the same however the list is sorted */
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
/** Maximum number of products that an anchor can offer in live broadcasts */
export const MAX_LIVE_GOODS = 100
export const liveGoodsPage = record({ goods: list(liveGoods), sales: amount, orders: number })
export type LiveGoodsPage = Infer<typeof liveGoodsPage>

/** Whether the buyer also returns the goods, or only gets the money back */
export const REFUND_TYPE = { returnGoods: 1, moneyOnly: 2 } as const

/** Limits of a refund request, and of a review, whose pictures may include a video */
export const REFUND_LIMITS = { reason: 200, pictures: 9 } as const
export const REVIEW_LIMITS = { text: 500, media: 9 } as const
/** Maximum quantity of a product in one order */
export const MAX_QUANTITY = 999
/** The `orderType` of shop purchases in requests for a payment */
export const GOODS_ORDER = 5

/** The signed-in user as the shop server knows them */
export const shopUser = record({ userId: id, userName: name, avatar: text })
export type ShopUser = Infer<typeof shopUser>
