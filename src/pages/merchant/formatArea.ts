import type { StoreRecord } from '@/wire/merchants'

/**
 * Joins the names of province, city and district. In municipalities, province and city have the same name, which then
 * appears once.
 */
export const formatArea = ({ pname, cityname, adname }: Pick<StoreRecord, 'pname' | 'cityname' | 'adname'>): string =>
  [...new Set([pname, cityname, adname])].join(' · ')
