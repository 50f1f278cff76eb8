/*
 * Expands the catalogue into shops and goods with prices, options, pictures and sales figures. For
 * each shop, seedShopsAndGoods stores the shop and then one product per ending of each line;
 * addGoods assembles the product and createVariants works out its options and variants. The
 * variation comes from a running number, the count of goods plus one, so the same catalogue gives
 * the same goods apart from their dates. That number is read before adding, so removing goods in
 * between would make numbers repeat.
 */
import type { Goods } from '../../world/shop/goods'
import type { ProductLine, SeededShop } from './catalogue'
import type { Sku, Spec } from '@/wire/shop'
import { DAY_MS } from '@/common/time/time'
import { now } from '../../clock'
import { createGoodsPictureName, VIEW } from '../../pictures/goods/goods'
import { COLOURS } from '../../pictures/goods/paint'
import { goods, shops } from '../../world/shop/goods'
import { CATALOGUE } from './catalogue'

const SHOWN_COLOURS = 3

const pathOf = (name: string) => `/file/goods/${name}`

/** Returns a number under `below` that looks random, but is the same in every newly seeded world. */
const spreadValue = (at: number, below: number) => ((at * 7919 + 104_729) % 9973) % below

/** Returns the price of a product. Of ten products, one is sold for points only and three for money and points. */
function priceOf(cash: number, at: number): Pick<Sku, 'price' | 'scorePrice'> {
  // This test comes first, so number 29, which also fits the next one, is sold for points. One
  // yuan counts as ten points.
  if (at % 10 === 9)
    return { price: '0', scorePrice: String(Math.round(cash) * 10) }
  // A cash value of 237 becomes 190 yuan plus 240 points, or 237.9 yuan if sold for money only.
  return at % 3 === 2 ? { price: String(Math.round(cash * 0.8)), scorePrice: String(Math.ceil(cash / 10) * 10) } : { price: (Math.floor(cash) + 0.9).toFixed(1), scorePrice: '0' }
}

type Choices = Pick<Goods, 'specs' | 'skus'>

function createVariants({ kind, coloured, choice, cash: [from, to] }: ProductLine, number: number, at: number): Choices {
  // The spread runs from 0 to 99, so the base price starts at `from` and stays below `to`. The
  // steps of `choice` come on top and may exceed it.
  const cash = from + (to - from) * spreadValue(number, 100) / 100
  const colour = spreadValue(number, COLOURS.length)
  // Each product has a block of 100 ids. Colours count from 1 and values of the other option from
  // 50, so the two don't collide.
  const first = number * 100
  const specs: Spec[] = []
  // Some products come in one colour only, and some without any option, to try out both.
  if (coloured && at % 6 !== 5) {
    specs.push({ name: '颜色', values: Array.from({ length: SHOWN_COLOURS }, (_, place) => {
      const own = (colour + place * 3) % COLOURS.length
      return { valueId: first + place + 1, value: COLOURS[own][0], picUrl: pathOf(createGoodsPictureName(kind, own, VIEW.alone, number)), remark: place === 0 && at % 2 === 0 ? '热卖' : '' }
    }) })
  }
  if (choice && at % 3 !== 1)
    specs.push({ name: choice.name, values: choice.values.map((value, place) => ({ valueId: first + 50 + place, value, picUrl: '', remark: '' })) })

  // A missing option becomes a list with one undefined, so the crossing below still runs. Without
  // options it yields one empty combination, and hence one variant.
  const [one = [undefined], other = [undefined]] = specs.map(({ values }) => values.map((value, place) => ({ value, place })))
  const each = choice?.each ?? 0
  const all = one.flatMap(a => other.map(b => [a, b].filter(found => found !== undefined)))
  const skus = all.map((chosen, place): Sku => {
    const pictured = chosen.find(({ value }) => value.picUrl)
    // Only colours have a picture, so an empty `picUrl` marks the option that changes the price.
    // Its third value adds 2 × `each`.
    const dearer = chosen.reduce((sum, { value, place }) => sum + (value.picUrl ? 0 : place * each), 0)
    return {
      skuId: first + place + 1,
      ...priceOf(cash + dearer, number),
      picUrl: pictured?.value.picUrl ?? pathOf(createGoodsPictureName(kind, colour, VIEW.alone, number)),
      specValues: chosen.map(({ value }) => value.valueId),
    }
  })
  // The last combination of two options is missing, to try out a variant that is not available.
  return { specs, skus: specs.length === 2 ? skus.slice(0, -1) : skus }
}

function addGoods(shopId: number, { prefixes, at: [province, city] }: SeededShop, line: ProductLine, feature: string, at: number): void {
  const number = goods.size + 1
  // The same calculation as in createVariants, so the main pictures show the first colour on
  // offer.
  const colour = spreadValue(number, COLOURS.length)
  // A `turn` of 3 or 6 shows the second or third colour on offer, because those are three steps
  // apart.
  const picture = (shot: number, turn = 0) => pathOf(createGoodsPictureName(line.kind, (colour + turn) % COLOURS.length, shot, number + turn))
  const freights = ['0', '0', '8', '0', '12']
  goods.add({
    shopId,
    name: `${prefixes[(at + number) % prefixes.length]}${line.noun} ${feature}`,
    kind: line.noun,
    pictures: [picture(VIEW.alone), picture(VIEW.placed), picture(VIEW.several), picture(VIEW.near, 0)],
    attributes: [...line.about, ['包装', '可降解快递盒'], ['发货地', province === city ? city : province + city]].map(([attrName, attrValue]) => ({ attrName, attrValue })),
    ...createVariants(line, number, at),
    details: [picture(VIEW.head), picture(VIEW.near, 3), picture(VIEW.placed, 3), picture(VIEW.several, 1), picture(VIEW.head, 6)],
    freight: freights[number % freights.length],
    days: 1 + number % 3,
    sold: spreadValue(number, 60) ** 2 * 4 + number % 7,
    onSale: number % 23 !== 0,
    createtime: now() - spreadValue(number, 300) * DAY_MS,
  })
}

/** Names of goods that tests look for, one for each way to pay */
export const MONEY_ONLY = '高温白瓷马克杯 380ml'
export const MONEY_AND_POINTS = '晨光手冲咖啡豆 227克'
export const POINTS_ONLY = '茉莉绿茶 随身罐'

/**
 * Adds a product with a given price and a single variant without options. It takes a running
 * number too, so it shifts the numbers of the goods added later.
 */
function addSimpleGoods(shopId: number, name: string, kind: 'mug' | 'coffee' | 'tea', colour: number, price: Pick<Sku, 'price' | 'scorePrice'>, freight = '0'): void {
  const number = goods.size + 1
  const picture = (shot: number) => pathOf(createGoodsPictureName(kind, colour, shot, number))
  goods.add({
    shopId,
    name,
    kind: '厨房',
    pictures: [picture(VIEW.alone), picture(VIEW.placed), picture(VIEW.several)],
    attributes: [{ attrName: '净重', attrValue: '约300克' }, { attrName: '保养', attrValue: '避免暴晒' }],
    specs: [],
    skus: [{ skuId: number * 100 + 1, ...price, picUrl: picture(VIEW.alone), specValues: [] }],
    details: [picture(VIEW.head), picture(VIEW.near), picture(VIEW.placed)],
    freight,
    days: 2,
    sold: 4213,
    onSale: true,
    createtime: now() - DAY_MS,
  })
}

export function seedShopsAndGoods(): void {
  for (const shop of CATALOGUE) {
    const { title, owner, description, at: [province, city, district, address] } = shop
    // Shops are dated 400 days back and catalogue goods at most 299, so no product is older than
    // its shop.
    const { id } = shops.add({ uid: owner, title, logo: pathOf(createGoodsPictureName(shop.lines[0].kind, owner, VIEW.head, owner)), description, telephone: `1380000000${owner % 10}`, province, city, district, address, createtime: now() - 400 * DAY_MS })
    if (shop.lines.some(({ kind }) => kind === 'mug')) {
      addSimpleGoods(id, MONEY_ONLY, 'mug', 2, { price: '19.9', scorePrice: '0' })
      addSimpleGoods(id, MONEY_AND_POINTS, 'coffee', 3, { price: '30', scorePrice: '200' })
      addSimpleGoods(id, POINTS_ONLY, 'tea', 8, { price: '0', scorePrice: '200' }, '8')
    }
    for (const line of shop.lines)
      line.features.forEach((feature, at) => addGoods(id, shop, line, feature, at))
  }
}
