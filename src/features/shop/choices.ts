import type { GoodsDetail, Sku } from '@/wire/shop'

/** What is chosen of each specification, in their order: ids of values */
export type Chosen = number[]

type Offer = Pick<GoodsDetail, 'specs' | 'skus'>

/** A combination's goods. Not every one exists; of two that are alike the later one holds. */
export const skuFor = ({ skus }: Offer, chosen: Chosen): Sku | undefined =>
  skus.findLast(({ specValues }) => specValues.join() === chosen.join())

/** Begins with the values of some goods, or with the first of each. */
export function choiceOf({ specs, skus }: Offer, skuId?: number): Chosen {
  const known = skus.find(one => one.skuId === skuId)?.specValues ?? []
  return specs.flatMap(({ values }) => (values.findLast(({ valueId }) => known.includes(valueId)) ?? values[0])?.valueId ?? [])
}

/** What the choice reads like */
export const wordsOf = ({ specs }: Offer, chosen: Chosen): string[] =>
  specs.flatMap(({ values }) => values.find(({ valueId }) => chosen.includes(valueId))?.value ?? [])
