import type { Position } from '@/platform/position'
import { findAddress } from './places'
import { useOwnPositionFinder } from './useOwnPositionFinder'

/**
 * Creates a function that returns the city where the user is, or undefined if it can't be determined. It requests the
 * city only once; after a failure, the next call tries again.
 */
export function createOwnCityFinder() {
  const { find } = useOwnPositionFinder()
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
