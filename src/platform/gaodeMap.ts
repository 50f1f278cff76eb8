import type { Position } from './position'
import { openOutside } from './browser'
import { onPhone, shell } from './shell'

/** So long the app may take to come up. */
const OPENS_MS = 2000

function appAddress(from: Position, to: Position, name: string): string {
  const way = `slat=${from.latitude}&slon=${from.longitude}&dlat=${to.latitude}&dlon=${to.longitude}&dname=${encodeURIComponent(name)}&dev=0&t=0`
  return shell === 'ios' ? `iosamap://path?sourceApplication=Mivora&sid=&${way}` : `amapuri://route/plan/?sourceApplication=Mivora&${way}`
}

function webAddress(from: Position, to: Position, name: string): string {
  const point = ({ longitude, latitude }: Position, label: string) => encodeURIComponent(`${longitude},${latitude},${label.replaceAll(',', ' ')}`)
  return `https://uri.amap.com/navigation?from=${point(from, '我的位置')}&to=${point(to, name)}&mode=car&src=Mivora&coordinate=gaode`
}

/** Plans the way in the map app; in its web page where the app isn't there. */
export function openGaodeMap(from: Position, to: Position, name: string): void {
  if (!onPhone)
    return openOutside(webAddress(from, to, name))
  location.href = appAddress(from, to, name)
  setTimeout(() => document.hidden || openOutside(webAddress(from, to, name)), OPENS_MS)
}
