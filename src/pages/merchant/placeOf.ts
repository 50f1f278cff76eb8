import type { StoreRecord } from '@/wire/merchants'

/** Where a merchant is. A city that is a province of its own isn't named twice. */
export const placeOf = ({ pname, cityname, adname }: Pick<StoreRecord, 'pname' | 'cityname' | 'adname'>): string =>
  [...new Set([pname, cityname, adname])].join(' · ')
