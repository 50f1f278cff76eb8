import type { GoodsDetail, Sku } from '@/wire/shop'

/** Ids of the selected values, such as colour and size, in the order of the product's specifications */
export type SelectedValues = number[]

type Offer = Pick<GoodsDetail, 'specs' | 'skus'>

/** Returns the variant with these values; undefined if it doesn't exist. */
export const findVariant = ({ skus }: Offer, chosen: SelectedValues): Sku | undefined =>
  skus.findLast(({ specValues }) => specValues.join() === chosen.join())

/** Returns the values of the given variant, otherwise the first of each specification. */
export function initialVariantValues({ specs, skus }: Offer, skuId?: number): SelectedValues {
  const known = skus.find(one => one.skuId === skuId)?.specValues ?? []
  return specs.flatMap(({ values }) => (values.findLast(({ valueId }) => known.includes(valueId)) ?? values[0])?.valueId ?? [])
}

export const selectedValueTexts = ({ specs }: Offer, chosen: SelectedValues): string[] =>
  specs.flatMap(({ values }) => values.find(({ valueId }) => chosen.includes(valueId))?.value ?? [])
