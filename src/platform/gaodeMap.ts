import type { Position } from './position'
import { openApp } from './apps'
import { openOutside } from './browser'
import { shell } from './shell'

function appAddress(from: Position | undefined, to: Position, name: string): string {
  const way = `${from ? `slat=${from.latitude}&slon=${from.longitude}&` : ''}dlat=${to.latitude}&dlon=${to.longitude}&dname=${encodeURIComponent(name)}&dev=0&t=0`
  return shell === 'ios' ? `iosamap://path?sourceApplication=Mivora&sid=&${way}` : `amapuri://route/plan/?sourceApplication=Mivora&${way}`
}

function webAddress(from: Position | undefined, to: Position, name: string): string {
  const point = ({ longitude, latitude }: Position, label: string) => encodeURIComponent(`${longitude},${latitude},${label.replaceAll(',', ' ')}`)
  return `https://uri.amap.com/navigation?${from ? `from=${point(from, '我的位置')}&` : ''}to=${point(to, name)}&mode=car&src=Mivora&coordinate=gaode`
}

/** Plans the way in the map app; in its web page where the app isn't there. Without a start they ask for it themselves. */
export async function openGaodeMap(from: Position | undefined, to: Position, name: string): Promise<void> {
  const opened = shell !== 'web' && await openApp(appAddress(from, to, name))
  if (!opened)
    openOutside(webAddress(from, to, name))
}
