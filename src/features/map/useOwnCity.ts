import type { Position } from '@/platform/position'
import { findAddress } from './places'
import { useOwnPosition } from './useOwnPosition'

/**
 * Returns a function that finds the city where the user is; undefined if it can't be determined. The city is requested
 * only once per page; after a failure, the next call tries again.
 */
export function useOwnCity() {
  const { find } = useOwnPosition()
  let request: Promise<{ pname: string, cityName: string } | undefined> | undefined

  async function findCity() {
    const position: Position | undefined = await find()
    const address = position && await findAddress(position).catch(() => undefined)
    return address && { pname: address.province, cityName: address.city }
  }

  return async () => {
    request ??= findCity()
    const city = await request
    if (!city)
      request = undefined
    return city
  }
}
