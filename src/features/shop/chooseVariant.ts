import type { GoodsDetail, Sku } from '@/wire/shop'

/** Ids of the selected values, such as a colour and a size: one for each specification of the product, in its order */
export type SelectedValues = number[]

type Offer = Pick<GoodsDetail, 'specs' | 'skus'>

/** Returns the variant with exactly these values; undefined if the product has none. */
export const findVariant = ({ skus }: Offer, chosen: SelectedValues): Sku | undefined =>
  skus.findLast(({ specValues }) => specValues.join() === chosen.join())

/**
 * Returns the values that are selected at first: those of the given variant, otherwise the first of each specification.
 */
export function initialVariantValues({ specs, skus }: Offer, skuId?: number): SelectedValues {
  const preselectedValues = skus.find(one => one.skuId === skuId)?.specValues ?? []
  return specs.flatMap(({ values }) => (values.findLast(({ valueId }) => preselectedValues.includes(valueId)) ?? values[0])?.valueId ?? [])
}

export const selectedValueTexts = ({ specs }: Offer, chosen: SelectedValues): string[] =>
  specs.flatMap(({ values }) => values.find(({ valueId }) => chosen.includes(valueId))?.value ?? [])
