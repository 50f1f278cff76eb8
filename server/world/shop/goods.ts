import type { Stored } from '../collection'
import type { GoodsDetail, Sku, Spec } from '@/wire/shop'
import { defineCollection } from '../collection'

export interface Shop extends Stored {
  /** User id of the seller, who also answers customers */
  uid: number
  title: string
  logo: string
  description: string
  telephone: string
  province: string
  city: string
  district: string
  address: string
  createtime: number
  /** The seller has cancelled their account. Existing orders still display the shop, but lists leave it out. */
  hasClosed?: boolean
}

/** Goods that a shop sells. `pictures` and `details` are paths of pictures on this server. */
export interface Goods extends Stored {
  shopId: number
  name: string
  /** What the goods are, such as "户外背包". Searches find it, too. */
  kind: string
  pictures: string[]
  attributes: GoodsDetail['attrList']
  specs: Spec[]
  skus: Sku[]
  details: string[]
  freight: string
  /** Within how many days the goods are shipped */
  days: number
  /** Number of units to display as sold, in addition to those in stored orders */
  sold: number
  onSale: boolean
  createtime: number
}

export const shops = defineCollection<Shop>('shops')
export const shopsOfSeller = shops.index(({ uid }) => uid)

export const goods = defineCollection<Goods>('goods')
export const goodsOf = goods.index(({ shopId }) => shopId)

/**
 * Whether the shop of the goods is open. It closes when the seller cancels the account; lists then leave the goods out.
 */
export const isFromOpenShop = ({ shopId }: Readonly<Goods>): boolean => !shops.get(shopId)?.hasClosed

export const findSku = ({ skus }: Pick<Goods, 'skus'>, skuId: number): Sku | undefined => skus.find(one => one.skuId === skuId)

/** The text of a chosen variant, such as "red/L" */
export const formatVariant = ({ specs }: Pick<Goods, 'specs'>, { specValues }: Sku): string =>
  specs.map(({ values }, at) => values.find(({ valueId }) => valueId === specValues[at])?.value ?? '').join('/')

interface Mark extends Stored {
  uid: number
  /** Id of the shop or goods */
  of: number
  createtime: number
}

/** Defines a collection of users' marks: followed shops or saved goods */
function defineMarks(name: string) {
  const all = defineCollection<Mark>(name)
  const on = all.index(({ of }) => of)
  const by = all.index(({ uid }) => uid)
  return { all, on, by, find: (uid: number, of: number) => by(uid).find(mark => mark.of === of) }
}

export const shopFans = defineMarks('shopFans')
export const collectedGoods = defineMarks('collectedGoods')
