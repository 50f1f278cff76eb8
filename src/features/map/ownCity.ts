import type { Position } from '@/platform/position'
import { useOwnPosition } from './ownPosition'
import { addressAt } from './places'

/** The city that the user is in, asked for once a page; nothing where it can't be had. */
export function useOwnCity() {
  const { find } = useOwnPosition()
  let known: Promise<{ pname: string, cityName: string } | undefined> | undefined

  async function ask() {
    const position: Position | undefined = await find()
    const address = position && await addressAt(position).catch(() => undefined)
    return address && { pname: address.province, cityName: address.city }
  }

  return async () => {
    known ??= ask()
    const city = await known
    if (!city)
      known = undefined
    return city
  }
}
