import type { Stored } from '../collection'
import type { GoodsDetail, Sku, Spec } from '@/wire/shop'
import { collection } from '../collection'

export interface Shop extends Stored {
  /** Who sells, and answers its customers */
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
  /** Its seller has ended the account: orders and their pages still name the shop, no list shows it. */
  hasClosed?: boolean
}

/** Pictures are paths of this server. */
export interface Goods extends Stored {
  shopId: number
  name: string
  /** A word that finds it though its name doesn't hold it */
  kind: string
  pictures: string[]
  attributes: GoodsDetail['attrList']
  specs: Spec[]
  skus: Sku[]
  details: string[]
  freight: string
  /** It leaves within so many days. */
  days: number
  /** Before this server kept the orders */
  sold: number
  onSale: boolean
  createtime: number
}

export const shops = collection<Shop>('shops')
export const shopsBy = shops.index(({ uid }) => uid)

export const goods = collection<Goods>('goods')
export const goodsOf = goods.index(({ shopId }) => shopId)

/** Whether lists show the goods, on sale or not */
export const isListed = ({ shopId }: Readonly<Goods>): boolean => !shops.get(shopId)?.hasClosed

export const skuOf = ({ skus }: Pick<Goods, 'skus'>, skuId: number): Sku | undefined => skus.find(one => one.skuId === skuId)

/** What a specification reads like, in the order of the choices */
export const specText = ({ specs }: Pick<Goods, 'specs'>, { specValues }: Sku): string =>
  specs.map(({ values }, at) => values.find(({ valueId }) => valueId === specValues[at])?.value ?? '').join('/')

interface Mark extends Stored {
  uid: number
  /** The shop or the goods */
  of: number
  createtime: number
}

/** Who has marked what: a shop that he follows, goods that he has collected */
function marks(name: string) {
  const all = collection<Mark>(name)
  const on = all.index(({ of }) => of)
  const by = all.index(({ uid }) => uid)
  return { all, on, by, find: (uid: number, of: number) => by(uid).find(mark => mark.of === of) }
}

export const shopFans = marks('shopFans')
export const collectedGoods = marks('collectedGoods')
