import type { StoreRecord } from '@/wire/merchants'

/** Formats province, city and district. Municipalities, where province and city are the same, appear once. */
export const formatArea = ({ pname, cityname, adname }: Pick<StoreRecord, 'pname' | 'cityname' | 'adname'>): string =>
  [...new Set([pname, cityname, adname])].join(' · ')
